import { alert, tellNoAnswer } from '../../Common/alerts';
import { duringSession } from '../../Common/atSessionEnd';
import { guarded, guardedAsync } from '../../Common/failures';
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { callService } from '../../Common/service';
import { settings } from '../../Common/settings';
import { device } from '../../device';
import type { ScreenScope } from '../../framework/types';
import { inTap } from '../../Services/inTap';
import { BigSaving } from '../../templates/shell/BigSaving';

export interface BigSavingScope extends ScreenScope {
  /** The broker's page; nothing until it has come. */
  BigSavingData: string | undefined;
  load(): void;
  closeBigSaving(): void;
}

const PARTNER_MS = 45_000;

/** The broker's page about savings. Whoever closes it goes on to the fund partner. */
export function openBigSaving(shell: ScreenScope): void {
  const scope = shell.child<BigSavingScope>();
  const page = ScenaGlobal.ModalDialog.create({
    template: BigSaving,
    scope,
    hardwareBackCloses: false,
  });
  const close = () => {
    page.remove();
    scope.end();
  };
  scope.closeBigSaving = () => {
    void openRelienceMFReport();
    close();
  };
  // it would cover the login, or an order of a message that was tapped
  scope.on('ScreenChangeStart', ({ from, to }) => {
    if (from !== to) close();
  });
  scope.load = () => void getBigSavingData(scope);
  scope.load();
  page.show();
}

async function getBigSavingData(scope: BigSavingScope): Promise<void> {
  scope.BigSavingData = undefined;
  const result = await callService(Global.URL_TESSVALWCF, 'GetBigSavingInfo');
  const reply = result.outcome === 'reply' ? result.reply : undefined;
  if (reply && !reply.ResponseStatus) alert(reply.ResponseString);
  scope.BigSavingData = reply?.ResponseStatus ? reply.ResponseString : '';
  scope.refresh();
}

/** The partner encrypts the client's details himself; his page takes them back as they are. */
async function openRelienceMFReport(): Promise<void> {
  const { mobile, email } = Global.User;
  if (!mobile || !email) {
    alert('Mobile No. or Email Id  is not available, kindly contact the Administrator.');
    return;
  }
  const details = [mobile, settings.mutualFundDistributorCode, email, '1234', 'LF', 'IG', 'G'];
  ScenaGlobal.Progress.showLoader();
  const reply = await duringSession(
    guardedAsync('openRelienceMFReport()', 'ctrl_Menu', '', () => getEncryptedPara(details)),
  );
  if (reply === undefined) return;
  ScenaGlobal.Progress.hideLoader();
  if (!guarded('openLink()', 'ctrl_Menu', false, () => openLink(reply))) tellNoAnswer();
}

async function getEncryptedPara(details: string[]): Promise<string> {
  // without his addresses the details would go to whoever serves the application
  if (!Global.MorvaneRelianceMFEncrypt || !Global.MorvaneRelianceMF) return '';
  const data = JSON.stringify(details.map((value) => ({ value })));
  const answer = await device.askForm(
    `${Global.MorvaneRelianceMFEncrypt}revevaserver/ssapipostnew/rmf/prod/SimplySave/Encrypt`,
    PARTNER_MS,
    `data=${escaped(data, /[%+&]/g)}`,
  );
  if (answer?.status !== 200) return '';
  const { content } = answer;
  const text = typeof content === 'string' ? content : JSON.stringify(content);
  if (Global.BQAPIBackOfficeLogWritting)
    Global.LogManager?.WriteBQAPILog(`MORVANE_RELIANCE_API : Encrypted_Data : ${JSON.stringify(text)}`);
  return text;
}

function openLink(reply: string): boolean {
  if (!reply) return false;
  const values: string[] = JSON.parse(reply).EncryptResult.map(({ value }: { value: string }) =>
    escaped(String(value), /[\s"'<>&#]/g),
  );
  const [mobile, code, email, reference, scheme, plan, option] = values;
  const query = `ARNCode=${code}&EmailID=${email}&MobileNo=${mobile}&RefNo=${reference}&Scheme=${scheme}&Plan=${plan}&Option=${option}`;
  const address = `${Global.MorvaneRelianceMF}distributorLive/DestInterface/checkUrl?${query}`;
  const open = () => device.pages.open(address, { addressBar: true });
  if (!open() && device.platform === 'browser') void inTap('Open the page of the partner?', open);
  return true;
}

/** Only what would end a value or a field: both services want the rest as it is. */
const escaped = (text: string, signs: RegExp) =>
  text.replace(signs, (sign) => `%${sign.charCodeAt(0).toString(16).toUpperCase().padStart(2, '0')}`);
