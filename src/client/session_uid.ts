/** Who is signed in, as the server last said. The value itself is global: web pages are given one. */
type SessionListener = (uid: string | undefined) => void;

const listeners: SessionListener[] = [];

export const getSessionUID = (): string | undefined => globalThis.kestro_session_uid;

let news = 0;
/** Another number since somebody has signed in or out, be it the same user again. */
export const session_news = (): number => news;

/** `has_signed`: somebody has signed in or out, be it as who he was before. */
export function updateSessionUID(uid: string | undefined, has_signed = false): void {
  if (has_signed) news++;
  if (uid === globalThis.kestro_session_uid) return;
  news++;
  globalThis.kestro_session_uid = uid;
  for (const listener of [...listeners]) listener(uid);
  // The runtime may itself be a page that an app shows in a web view.
  globalThis.ReactNativeWebView?.postMessage(uid ?? '');
}

export function addSessionListener(listener: SessionListener): void {
  listeners.push(listener);
}

export function removeSessionListener(listener: SessionListener): void {
  const place = listeners.indexOf(listener);
  if (place >= 0) listeners.splice(place, 1);
}
