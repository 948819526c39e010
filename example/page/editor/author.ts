/** Who follows the link that the server has told its owner comes with the author's key, and keeps it. */
export function take_key(): void {
  const { hash, pathname, search } = window.location;
  const [, cookie] = /^#(\w+=[\w-]+)$/.exec(hash) ?? [];
  if (!cookie) return;
  // biome-ignore lint/suspicious/noDocumentCookie: the other way is for secure pages alone.
  document.cookie = `${cookie}; path=/; max-age=31536000; samesite=strict`;
  history.replaceState(null, '', pathname + search);
}
