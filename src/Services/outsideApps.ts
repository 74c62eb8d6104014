import { alert } from '../Common/alerts';
import { device } from '../device';

/** What another application opens. Where none takes it, the client reads so. */
export async function openInOther(address: string, instead: string): Promise<void> {
  if (!(await device.pages.openOutside(address))) alert(instead);
}

/** `number` as it is shown, or with "tel:" before it. */
export const callNumber = (number: string): Promise<void> => {
  const digits = number.replace(/[^\d+]/g, '');
  return openInOther(`tel:${digits}`, `No calls can be made from here. The number is ${digits}.`);
};
