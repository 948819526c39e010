import { createCookie } from '@/u/client_storage';
import { on_wrapped_web_app } from '@/u/shared/run_environment';

/** A page opened from a file gets no cookies from its browser, so it keeps them itself. */
export function store_reply_cookies(reply: XMLHttpRequest): void {
  const header = on_wrapped_web_app() && reply.getResponseHeader('Set-Cookie');
  if (!header) return;
  // A comma parts the cookies, and stands within a date too: "expires=Thu, 01 Jan".
  for (const cookie of header.split(/(?<!expires=[^,;]*),/i)) {
    const [name = '', value = ''] = cookie.split('=');
    createCookie(name.trim(), value.split(';')[0]);
  }
}
