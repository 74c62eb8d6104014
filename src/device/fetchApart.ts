/** How many connections may lie idle after earlier requests of this kind. */
const SPARE = 3;
const READY_MS = 3000;

/**
 * For a request that must arrive once. Where a connection that was used before breaks without an answer, Chromium
 * sends the request again on each other one that lies idle; so does Android's web view. This one gets a connection
 * that nothing has used: a frame of its own shares none with the page, and what lies idle there is taken by others,
 * which break off as soon as the request has left.
 */
export async function fetchApart(address: string, init: RequestInit): Promise<Response> {
  const given: RequestInit = { ...init, credentials: 'omit' };
  const send = await ownFetch();
  if (!send) return fetch(address, given);
  const idle: RequestInit = { method: 'HEAD', credentials: 'omit' };
  // another origin is asked for its leave first, on a connection that would then be a used one
  if (new URL(address, location.href).origin !== location.origin)
    await send(address, { ...idle, headers: init.headers, signal: AbortSignal.timeout(READY_MS) }).catch(
      () => {},
    );
  const left = new AbortController();
  for (let spare = 0; spare < SPARE; spare++)
    void send(new URL('/', new URL(address, location.href)), { ...idle, signal: left.signal }).catch(
      () => {},
    );
  const answering = send(address, given);
  setTimeout(() => left.abort());
  const answer = await answering;
  // what the frame reads would be of its own kind
  return new Response(await answer.text(), { status: answer.status });
}

let ready: Promise<typeof fetch | undefined> | undefined;

/** Nothing in other browsers, which repeat no such request. */
function ownFetch(): Promise<typeof fetch | undefined> {
  ready ??= new Promise((resolve) => {
    const isChromium = 'credentialless' in (globalThis.HTMLIFrameElement?.prototype ?? {});
    if (!isChromium) return resolve(undefined);
    const frame = document.createElement('iframe');
    frame.onload = () => resolve(frame.contentWindow!.fetch.bind(frame.contentWindow));
    Object.assign(frame, { credentialless: true, hidden: true, srcdoc: '<p></p>' });
    document.body.append(frame);
  });
  return ready;
}
