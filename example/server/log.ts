import { format } from 'node:util';

/** What somebody else has written moves no cursor and changes no title of the terminal. */
export const printable = (text: string): string => text.replace(/(?![\n\t])\p{Cc}/gu, '\uFFFD');

/** Shows an entry of the log to whoever watches the server. */
export function print_log(level: string, message: string, data: unknown): void {
  if (process.stdout.isTTY) console.log(printable(format('[%s] %s', level, message, data)));
}
