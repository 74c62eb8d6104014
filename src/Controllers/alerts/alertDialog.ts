/*
 * Opens one dialog for both a new alert and the change of an existing one. Each entry point only
 * fills a fresh model in its own way; the shared part then builds a child scope around it, follows
 * the price of the model's scrip and shows the popup. Closing the popup undoes all of this, and a
 * change of screen closes it too.
 */
import { Global } from '../../Common/Global';
import { ScenaGlobal } from '../../Common/ScenaGlobal';
import { device } from '../../device';
import { sentenceCase } from '../../framework/sentenceCase';
import type { ScreenScope } from '../../framework/types';
import type { fn_AlertModel } from '../../Trading/alerts/alert';
import { fn_AlertUIModel } from '../../Trading/alerts/dialog';
import { followLastPrices } from '../../Trading/market/guestPrices';
import { fn_Scrip } from '../../Trading/scrips/scrip';
import { fn_MWData, PriceRows } from '../../Trading/watchlist/priceRows';
import { AlertUI } from '../../templates/alerts/AlertUI';

export interface AlertScope extends ScreenScope {
  AlertModel: fn_AlertUIModel;
  /** The scrip with its live price, which the dialog would cover. */
  quoted: fn_MWData;
  save(): void;
  closeModal(): void;
}

/** A new alert on a scrip of any screen. Alerts are watched for clients alone. */
export function setAlert(scrip: fn_Scrip): void {
  if (Global.User.QCToken === '') return void Global.Popup.showConfirmAction();
  ShowPopUpForAlert((model) => model.NewMWalert(scrip));
}

export const modifyAlert = (alert: fn_AlertModel): void => ShowPopUpForAlert((model) => model.ReInit(alert));

function ShowPopUpForAlert(fill: (model: fn_AlertUIModel) => void): void {
  const AlertModel = new fn_AlertUIModel();
  // Has to come first: the quoted row below takes its scrip from the filled model.
  fill(AlertModel);
  const scrip = Object.assign(new fn_Scrip(), { ScripDet: AlertModel.AlertViewModel.ScripData });
  const quoted = new fn_MWData(scrip);
  const scope = ScenaGlobal.RootScope.child<AlertScope>({ AlertModel, quoted });
  const prices = new PriceRows<fn_MWData>(scope, 1, followLastPrices, () => []);
  prices.show([quoted]);
  prices.start();
  const popup = Global.Popup.show({
    title: sentenceCase(AlertModel.isNewAlert ? 'Add Alert' : 'Modify Alert'),
    template: AlertUI,
    scope,
    // Ending the scope here is also what tells a save still on its way that its dialog is gone.
    closed: () => {
      device.keyboard.showAccessoryBar(false);
      prices.stop();
      scope.end();
    },
  });
  device.keyboard.showAccessoryBar(true);
  // Held from the opening on: a move from a screen to itself leaves the dialog open only while
  // Global.User is this same object.
  const client = Global.User;
  // a renewed session builds the screen below anew
  scope.on('ScreenChangeStart', ({ from, to }) => (from === to && client === Global.User) || popup.close());
  scope.closeModal = popup.close;
  scope.save = async () => {
    const isSaved = await AlertModel.save();
    // The client may have closed the dialog during the wait; a save that failed leaves it open
    // with what he entered.
    if (scope.ended) return;
    if (isSaved) popup.close();
    scope.refresh();
  };
}
