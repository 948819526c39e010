/** Of files that say nothing of their encoding: Unicode where they can be, else as Windows writes texts. */
export function text_of_bytes(bytes: Uint8Array): string {
  const [first, second] = bytes;
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  if (first === 0xfe && second === 0xff) return new TextDecoder('utf-16be').decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder('windows-1252').decode(bytes);
  }
}

/** Of what a service has sent, in the encoding that it names: older ones don't write in Unicode. */
export function text_of_reply(bytes: Uint8Array, content_type?: string | null): string {
  const start = new TextDecoder('latin1').decode(bytes.subarray(0, 200));
  const [, named = 'utf-8'] =
    /charset="?([^\s";]+)/i.exec(content_type ?? '') ??
    /^<\?xml[^>]*encoding=["']([^"']+)/.exec(start) ??
    [];
  try {
    return new TextDecoder(named).decode(bytes);
  } catch {
    return new TextDecoder().decode(bytes);
  }
}
