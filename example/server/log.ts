import { format } from 'node:util';

/** What somebody else has written moves no cursor and changes no title of the terminal. */
export const printable = (text: string): string => text.replace(/(?![\n\t])\p{Cc}/gu, '\uFFFD');

let is_read = process.stdout.isTTY;
/** Somebody reads the log, also where it is written into a file. */
export function keep_log(): void {
  is_read = true;
}

/** Shows an entry of the log to the app's owner. */
export function print_log(level: string, message: string, data: unknown): void {
  if (is_read) console.log(printable(format('[%s] %s', level, message, data)));
}
