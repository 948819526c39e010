/** Wraps what is put into log data. The server's own form cuts large values down. */
export function to_loggable<T>(value: T): T {
  return value;
}
