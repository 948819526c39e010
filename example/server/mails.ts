import { printable } from './log.ts';

/** A mail that the app has written. Nobody sends it. */
export interface Mail {
  to: string;
  subject: string;
  body: string;
  cc?: string;
  bcc?: string;
  reply_to?: string;
  sender_name?: string;
  attachments?: string[];
}

export const print_mail = ({ to, subject, body }: Mail): void =>
  console.log(printable(`\n  Mail to ${to}\n  ${subject}\n\n${body.replace(/^/gm, '    ')}\n`));
