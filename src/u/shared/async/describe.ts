/** Names a function in texts that say what is waited for. Phone engines keep no source text. */
export const describe = (fn: unknown): string =>
  (typeof fn === 'function' && fn.name) || String(fn).slice(0, 100);
