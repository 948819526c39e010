import { printable } from '../log.ts';

/** One that the mail itself holds. */
export interface MailedFile {
  name: string;
  type: string;
  content: string;
}

/** A mail that the app has written. Nobody sends it. */
export interface Mail {
  to: string;
  subject: string;
  body: string;
  cc?: string;
  bcc?: string;
  reply_to?: string;
  sender_name?: string;
  /** Addresses of files. */
  attachments?: string[];
  files?: MailedFile[];
}

export function print_mail({ to, subject, body, files = [] }: Mail): void {
  const attached = files.map(({ name, content }) => `${name}:\n${content}`);
  const text = [body, ...attached].join('\n\n').replaceAll('\r\n', '\n');
  console.log(printable(`\n  Mail to ${to}\n  ${subject}\n\n${text.replace(/^/gm, '    ')}\n`));
}
