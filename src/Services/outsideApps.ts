import { alert } from '../Common/alerts';
import { device } from '../device';

/** What another application opens. Where none takes it, the client reads so. */
export async function openInOther(address: string, instead: string): Promise<void> {
  if (!(await device.pages.openOutside(address))) alert(instead);
}

export const callNumber = (number: string, address = `tel:${number.replace(/[^\d+]/g, '')}`): Promise<void> =>
  openInOther(address, `No calls can be made from here. The number is ${number}.`);
