import { alert, confirm } from '../../Common/alerts';
import { whileBusy } from '../../Common/busy';
import { Global } from '../../Common/Global';
import { readNumber } from '../../Common/numbers';
import { messageText } from '../../Common/text';
import type { ProfileEntry } from '../../Common/User';
import { removeList, renameList, saveList } from './listChanges';
import { fetchLists, isListed, isSystemList, isUnsaved, listOf, sameList } from './lists';
import type { fn_MarketWatchModel } from './marketWatch';
import { forgetList } from './scripCache';

/** Holdings, the system's list and one that is not saved yet count as well. */
const MOST_LISTS = 6;

const NAME = /^[0-9A-Za-z]{1,8}$/;

/** The client's own watch lists: new ones, other names, and lists that he no longer wants. */
export class fn_ProfileEditing {
  NewProfileName = '';
  /** A new list is on its way to the server. */
  isSaving = false;
  /** Its new name is on its way. */
  private renamed: ProfileEntry | undefined;

  constructor(private readonly model: fn_MarketWatchModel) {}

  async AddAndSaveNewProfile(): Promise<void> {
    const { ProfileList } = Global.User;
    const typed = this.NewProfileName;
    // a double tap
    if (this.isSaving && typed === '') return;
    if (typed.trim() === '') return alert('Please enter a profile name');
    if (ProfileList.length >= MOST_LISTS) {
      this.NewProfileName = '';
      return alert('Maximum six profiles allow');
    }
    const refusal = this.refusalOf(typed);
    if (refusal) return alert(refusal);
    const name = typed.toUpperCase();
    const list = {
      ProfileId: Global.Constants.C_S_INVALIDPROFILEID,
      ProfileName: name,
      ProfileNameDisplay: name,
    };
    ProfileList.push(list);
    this.NewProfileName = '';
    await this.SaveProfile(list);
  }

  private refusalOf(typed: string): string | undefined {
    const most = readNumber(Global.dConfigMaster['MAX_PROFILE_COUNT']);
    if (!NAME.test(typed)) return 'Profile Name contains invalid characters';
    if (typed === this.model.SelectedProfile?.ProfileName) return 'Profile is already added';
    if (most !== undefined && Global.User.ProfileList.length >= most)
      return `${messageText(Global.dMsgMaster, 'TSVK120')}${most}`;
    if (isSystemList({ ProfileId: '', ProfileName: typed.toUpperCase() }))
      return 'Cannot save default profile';
    return this.fn_CheckForExistingNewProfile(typed);
  }

  /** What speaks against a name; `renamed` is the list that is to have it. */
  private fn_CheckForExistingNewProfile(name: string, renamed?: ProfileEntry): string | undefined {
    const { ProfileList } = Global.User;
    if (ProfileList.some(isUnsaved)) return messageText(Global.dMsgMaster, 'TSVK122');
    const isTaken = ProfileList.some((list) => list !== renamed && list.ProfileName === name.toUpperCase());
    return isTaken ? 'Profile already exist.' : undefined;
  }

  /** A list that the server refuses stays unsaved until the client saves it again or removes it. */
  async SaveProfile(list: ProfileEntry): Promise<void> {
    if (this.isSaving) return;
    this.isSaving = true;
    const isSaved = await whileBusy(saveList(list, []));
    // there it gets its id, and it may have got it although no answer came
    await whileBusy(fetchLists());
    this.isSaving = false;
    const isAdded = isSaved || isListed(list.ProfileName);
    this.tell(isAdded ? 'Watchlist added successfully.' : 'Watchlist not added successfully.');
  }

  /** Whether the lists are now as they should be: an answer may be lost, or another device quicker. */
  private async isDone(change: Promise<boolean | undefined>, isSo: () => boolean): Promise<boolean> {
    return (await whileBusy(change)) || ((await whileBusy(fetchLists())) && isSo());
  }

  /** Without `isConfirmed` the client has thought better of it. */
  async RenameProfile(list: ProfileEntry, isConfirmed: boolean): Promise<void> {
    const typed = list.ProfileNameDisplay;
    const name = typed.trim();
    if (!isConfirmed) return this.closeRenaming(list);
    // a double tap
    if (list === this.renamed) return;
    if (name === '') return alert('Please enter the Profile Name');
    if (isSystemList(list)) return alert('Cannot rename the Default profile');
    if (!NAME.test(typed)) return alert('Please enter a new Profile Name');
    const refusal = this.fn_CheckForExistingNewProfile(name, list);
    if (refusal) alert(refusal);
    const newName = name.toUpperCase();
    if (refusal || newName === list.ProfileName) return this.closeRenaming(list);
    const now = () => listOf(list.ProfileId) ?? list;
    this.renamed = list;
    const isRenamed = await this.isDone(renameList(list, newName), () => now().ProfileName === newName);
    this.renamed = undefined;
    if (!isRenamed) return this.tell('Cannot rename the profile');
    now().ProfileName = newName;
    this.closeRenaming(now());
    this.tell('Profile renamed successfully');
  }

  private closeRenaming(list: ProfileEntry): void {
    list.ProfileNameDisplay = list.ProfileName;
    list.IsProfileNameTxtVisible = false;
  }

  RemoveProfile(list: ProfileEntry): void {
    const question = `Do you want to delete the profile: ${list.ProfileName}`;
    if (isSystemList(list)) alert('Cannot delete DEFAULT Profile');
    else confirm(question, () => this.yesCallbackDeleteProfile(list));
  }

  private async yesCallbackDeleteProfile(list: ProfileEntry): Promise<void> {
    if (isUnsaved(list)) return this.drop(list);
    if (!(await this.isDone(removeList(list), () => !listOf(list.ProfileId))))
      return this.tell('Profile not removed');
    forgetList(list.ProfileId);
    this.drop(list);
    this.tell('Profile deleted successfully');
    const [first] = Global.User.ProfileList;
    if (first && sameList(list, this.model.SelectedProfile)) await this.model.LoadProfileScrips(first);
  }

  private drop({ ProfileId }: ProfileEntry): void {
    const { ProfileList } = Global.User;
    const list = listOf(ProfileId);
    if (list) ProfileList.splice(ProfileList.indexOf(list), 1);
    this.model.Scope.refresh();
  }

  private tell(text: string): void {
    alert(text);
    this.model.Scope.refresh();
  }
}
