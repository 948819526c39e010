/** At most 65,536 bytes at a time. */
export function fill_with_random(bytes: Uint8Array<ArrayBuffer>): void {
  crypto.getRandomValues(bytes);
}
