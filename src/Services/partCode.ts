import { ScenaGlobal } from '../Common/ScenaGlobal';

/** Code of a part that says in its place when it is missing: trying again may never bring a lost file. */
export async function partCode<T>(load: () => Promise<T>): Promise<T> {
  try {
    return await load();
  } catch (error) {
    ScenaGlobal.State?.missed();
    throw error;
  }
}
