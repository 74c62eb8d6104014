import type { ModalDialog, ScreenScope, Template } from '../../framework/types';
import { alert } from '../alerts';
import { tellLasting } from '../attempt';
import { ofClient } from '../clientFields';
import { guarded } from '../failures';
import { Global } from '../Global';
import { ScenaGlobal } from '../ScenaGlobal';
import { callService } from '../service';
import { settings } from '../settings';
import { tagValue, tagValues } from '../text';
import { SendLogOut } from './sessionEnd';

interface Notice {
  id: string;
  title: string;
  /** Markup. */
  text: string;
  /** Whoever rejects it is logged off. */
  logsOff: boolean;
  logOffMessage: string;
  /** Must be ticked before the notice can be accepted; markup. */
  checkBox?: string;
}

export const NOTICE_NOT_SAVED =
  'Your session has ended before your answer was saved. The notice comes again when you log in.';

/** What a client must answer after a login, one notice after the other, before he goes on. */
export class fn_AddendumNoticeDisplayModel {
  notices: Notice[] = [];
  currentNotice = 0;
  IsChkboxSelected = false;
  lblChkErrorMsg = '';
  /** The client wants to reject a notice that logs him off, and is asked whether he means it. */
  bCongMsg = false;
  /** An answer is on its way. */
  isSaving = false;
  private dialog?: ModalDialog;

  constructor(
    private readonly scope: ScreenScope,
    private readonly template: Template<never>,
  ) {}

  get notice(): Notice | undefined {
    return this.notices[this.currentNotice];
  }

  async GenerateAddendumNotice(): Promise<void> {
    const user = Global.User;
    const request = tagValues(ofClient('userId', 'groupId', 'template'));
    const answer = await callService(
      Global.URL_TESSVALWCF,
      'GetAccepetdNoticeStatus',
      `${request}/${user.QCToken}`,
    );
    if (answer.outcome !== 'reply' || !answer.reply.ResponseStatus) return;
    const notices = guarded('BindNoticeWindow()', 'com_AddendumNotice', [], () =>
      readNotices(answer.reply.ResponseString),
    );
    this.close();
    if (notices.length === 0) return;
    this.notices = notices;
    this.dialog = ScenaGlobal.ModalDialog.create({
      template: this.template,
      scope: this.scope,
      hardwareBackCloses: false,
    });
    this.dialog.show();
  }

  /** As before the first notice. */
  close(): void {
    this.dialog?.remove();
    this.dialog = undefined;
    this.notices = [];
    this.isSaving = false;
    this.turnTo(0);
  }

  PreviousClick(): void {
    this.turnTo(this.currentNotice - 1);
  }

  btnNextClick(): void {
    this.turnTo(this.currentNotice + 1);
  }

  CheckBoxtoggle(): void {
    if (this.IsChkboxSelected) this.lblChkErrorMsg = '';
  }

  btnAccept_Click(): void {
    if (this.notice?.checkBox !== undefined && !this.IsChkboxSelected)
      this.lblChkErrorMsg = 'Kindly select the check box.';
    else void this.fn_SaveNoticeStatusDetails(settings.noticeStatus.accepted);
  }

  RejectClick(): void {
    this.lblChkErrorMsg = '';
    if (this.notice?.logsOff) this.bCongMsg = true;
    else void this.fn_SaveNoticeStatusDetails(settings.noticeStatus.rejected);
  }

  /** The notice stays unanswered and comes again with the next login. */
  btnYesClick(): void {
    void SendLogOut('notice');
  }

  btnNoClick(): void {
    this.bCongMsg = false;
  }

  private turnTo(position: number): void {
    this.currentNotice = position;
    this.IsChkboxSelected = false;
    this.lblChkErrorMsg = '';
    this.bCongMsg = false;
  }

  private async fn_SaveNoticeStatusDetails(status: string): Promise<void> {
    const { notice } = this;
    if (!notice || this.isSaving) return;
    const { SITemplateId, QCToken } = Global.User;
    const fields = tagValues([
      ...ofClient('userId', 'groupId'),
      ['noticeMode', 'A'],
      ['noticeId', notice.id],
      ['template', SITemplateId],
    ]);
    const request = `${tagValue(settings.noticeStatus.tag, status)}|${fields}`;
    this.isSaving = true;
    ScenaGlobal.Progress.showLoader();
    const answer = await callService(
      Global.URL_TESSVALWCF,
      'SaveNoticeStatusDetails',
      `${request}/${QCToken}`,
    );
    ScenaGlobal.Progress.hideLoader();
    this.isSaving = false;
    if (answer.outcome === 'expired') {
      tellLasting(NOTICE_NOT_SAVED);
      return;
    }
    const position = this.notices.indexOf(notice);
    if (position < 0) return;
    if (answer.outcome === 'reply' && answer.reply.ResponseStatus) {
      this.notices.splice(position, 1);
      if (this.notices.length === 0) this.close();
      else this.turnTo(0);
    } else {
      ScenaGlobal.Timeout(() => alert('There was an error in saving'), 500);
    }
    this.scope.refresh();
  }
}

/** Each column of the one row lists the same part of every notice, joined by "|". */
function readNotices(reply: string): Notice[] {
  const row = JSON.parse(reply).Table[0] as Record<string, string>;
  const column = (name: string) => row[name]!.replaceAll('\r', '').replaceAll('\n', '<BR>').split('|');
  const texts = column('Notice List');
  const titles = column('Notice Title List');
  const rejections = column('ActionOnRejectList');
  const labels = column('CheckBoxLabelList');
  const messages = column('LogOffMessageList');
  const checkBoxes = column('ShowCheckBoxList');
  if (!row['Notice ID List']) return [];
  return column('Notice ID List').map((id, position) => ({
    id,
    title: titles[position] ?? '',
    text: texts[position] ?? '',
    logsOff: rejections[position] === '1',
    logOffMessage: messages[position] ?? '',
    checkBox: checkBoxes[position] === '1' ? (labels[position] ?? '') : undefined,
  }));
}
