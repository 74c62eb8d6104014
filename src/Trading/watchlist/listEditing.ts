import { alert, confirm, tellNoAnswer } from '../../Common/alerts';
import { whileBusy } from '../../Common/busy';
import type { ProfileEntry } from '../../Common/User';
import { type ScripId, sameScrip } from '../scrips/scrip';
import { readDeviceList, writeDeviceList } from './deviceList';
import { inTurn, saveList } from './listChanges';
import { fetchScrips } from './listScrips';
import { isReadOnly, sameList } from './lists';
import type { fn_MarketWatchModel } from './marketWatch';
import type { fn_MWData } from './priceRows';
import { forgetList } from './scripCache';
import { readScripIds } from './scripTexts';
import { keepArranged } from './sorting';

/** The slide on which the client moves and deletes the scrips of a list. Nothing holds until he saves it. */
export class fn_ListEditing {
  /** The rows as they are being edited. */
  TempMWScripListNew: readonly fn_MWData[] = [];
  someChanges = false;
  /** Whose scrips they are, also when another list has come meanwhile; a guest's have no list. */
  List: ProfileEntry | undefined;
  /** As they were. Each edit has an array of its own, which tells it from later ones. */
  private before: readonly fn_MWData[] = [];
  /** The same of the edit that is on its way to the server. */
  private saved: readonly fn_MWData[] | undefined;

  constructor(private readonly model: fn_MarketWatchModel) {}

  TempMWScripListForReordering(): void {
    this.List = this.model.ShownProfile;
    this.before = [...this.model.MWScripList];
    this.TempMWScripListNew = this.before;
    this.someChanges = false;
  }

  ReorderItemTempMWScripList(from: number, to: number): void {
    if (from === to) return;
    if (this.isReadOnly) alert('Cannot rearrange default profile');
    else if (this.TempMWScripListNew.length <= 1) alert('More then one scrips are required for rearrange.');
    else this.change(moved(this.TempMWScripListNew, from, to));
  }

  tempDeleteMWScripList(row: fn_MWData): void {
    if (this.TempMWScripListNew.length <= 1) alert('Atleast one scrip is required.');
    else confirm('Are you Sure to delete scrip?', () => this.yesCallbackForDelete(row));
  }

  private yesCallbackForDelete(row: fn_MWData): void {
    if (this.isReadOnly) alert('Cannot remove scrip from system profile.');
    else this.change(this.TempMWScripListNew.filter((other) => other !== row));
  }

  private get isReadOnly(): boolean {
    return this.List !== undefined && isReadOnly(this.List);
  }

  private change(rows: readonly fn_MWData[]): void {
    this.TempMWScripListNew = rows;
    this.someChanges = true;
    this.model.Scope.refresh();
  }

  /** What the client changed now would be lost: the slide closes once this is saved. */
  get isSaving(): boolean {
    return this.saved === this.before;
  }

  /** The client wants to leave the slide. */
  checkChanges(): void {
    if (this.isSaving) return;
    const question = 'Some changes are made in scrip order. Do you want to save the changes?';
    if (this.someChanges)
      confirm(
        question,
        () => this.SaveUpdatedprofile(),
        () => this.noCallbackSaveChanges(),
      );
    else this.close();
  }

  private noCallbackSaveChanges(): void {
    keepArranged(false);
    this.close();
  }

  async SaveUpdatedprofile(): Promise<void> {
    const { model, List: list, before, TempMWScripListNew: rows } = this;
    if (!this.someChanges || this.isSaving) return;
    this.saved = before;
    const edit = { before: before.map(idOfRow), after: rows.map(idOfRow) };
    const isSaved = await whileBusy(list ? inTurn(list, () => save(list, edit)) : saveOnDevice(edit));
    if (this.saved === before) this.saved = undefined;
    model.Scope.refresh();
    // without an answer, too, the server may have it
    if (list) forgetList(list.ProfileId);
    // the client can try again
    if (isSaved === undefined) return tellNoAnswer();
    if (isSaved) keepArranged(true);
    alert(isSaved ? 'Watchlist updated successfully.' : 'Watchlist not updated successfully.');
    // the client may have left meanwhile, and chosen another list
    if (this.before === before) {
      if (isSaved && (!list || sameList(list, model.ShownProfile))) model.showRows(rows);
      this.close();
    }
    if (isSaved && sameList(list, model.SelectedProfile)) await model.LoadProfileScrips(list!);
  }

  private close(): void {
    this.end();
    this.model.View.newSlide(0);
  }

  /** Drops what has not been saved. */
  end(): void {
    this.TempMWScripListNew = [];
    this.before = [];
    this.someChanges = false;
  }
}

interface Edit {
  before: readonly ScripId[];
  after: readonly ScripId[];
}

const idOfRow = (row: fn_MWData): ScripId => row.ScripDetail.ScripDet;

/** Another device may have changed the list since it was loaded here. */
async function save(list: ProfileEntry, edit: Edit): Promise<boolean | undefined> {
  const text = await fetchScrips(list);
  // even an empty list has a header: an empty text says nothing about its scrips
  return text ? saveList(list, merged(edit, readScripIds(text))) : undefined;
}

async function saveOnDevice(edit: Edit): Promise<boolean> {
  writeDeviceList(merged(edit, readDeviceList()));
  return true;
}

/**
 * The client's edit of a list that others have changed as well, or that has scrips which he does not see
 * here: those stay, behind his own, and what was deleted elsewhere stays away.
 */
function merged<T extends ScripId>({ before, after }: Edit, now: readonly T[]): T[] {
  const edited = after.flatMap((scrip) => now.find((other) => sameScrip(other, scrip)) ?? []);
  return [...edited, ...now.filter((other) => !before.some((scrip) => sameScrip(other, scrip)))];
}

/** The same list with one entry in another place. */
export function moved<T>(list: readonly T[], from: number, to: number): T[] {
  const rest = list.filter((_, index) => index !== from);
  return [...rest.slice(0, to), list[from]!, ...rest.slice(to)];
}
