/**
 * Sets a clock forward, or back; it runs on as before. Runs in pages, too, so it needs nothing from outside.
 * @param {number} aheadMs
 */
export function setClock(aheadMs) {
  const { now } = Date;
  Date.now = () => now() + aheadMs;
  globalThis.Date = new Proxy(Date, {
    construct: (date, parts, made) => Reflect.construct(date, parts.length > 0 ? parts : [date.now()], made),
  });
}
