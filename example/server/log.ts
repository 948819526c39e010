/** Shows an entry of the log to whoever watches the server. */
export function print_log(level: string, message: string, data: unknown): void {
  if (process.stdout.isTTY) console.log(`[${level}] ${message}`, data);
}
