import { device } from '../device';

/** Opens the links of a text from outside in a window of their own, never in the application's place. */
export function followLink(event: Event): void {
  const link = (event.target as Element).closest('a');
  if (!link) return;
  event.preventDefault();
  device.pages.open(link.getAttribute('href') ?? '', { addressBar: true });
}
