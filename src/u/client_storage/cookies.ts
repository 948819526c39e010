import { DAY_MS } from '@/constants/time';
import { on_native_app, on_wrapped_web_app } from '@/u/shared/run_environment';

/**
 * A phone's jar lives in memory alone, for as long as the process. A browser's is a copy of the
 * document's cookies, dropped after each write.
 */
let jar: Map<string, string> | undefined;
let works_in_browser = false;

const PAST = 'Thu, 01 Jan 1970 00:00:01 GMT';

export function rebuild_cookies(): void {
  if (on_native_app()) jar ??= new Map();
  else if (on_wrapped_web_app()) jar = new Map(Object.entries(localStorage));
  else {
    jar = parse(document.cookie);
    works_in_browser = document.cookie !== '' || probe();
  }
}

const opened = (): Map<string, string> => {
  if (!jar) rebuild_cookies();
  return jar ?? new Map();
};

export const readCookie = (name: string): string | null => opened().get(name) ?? null;
export const get_all_cookies = (): string[] => [...opened().keys()];

export function cookies_enabled(): boolean {
  opened();
  return on_native_app() || on_wrapped_web_app() || works_in_browser;
}

/** An empty value removes the cookie. On a phone `days` means nothing. */
export function createCookie(name: string, value?: string | null, days?: number): void {
  if (on_native_app()) {
    if (value) opened().set(name, value);
    else opened().delete(name);
    return;
  }
  if (on_wrapped_web_app()) localStorage.setItem(name, value ?? '');
  else write_document_cookie(`${name}=${value ?? ''}${expiry(days)}; path=/${protection()}`);
  jar = undefined;
}

export function eraseCookie(name: string): void {
  createCookie(name, '', -1);
}

function expiry(days?: number): string {
  if (days === undefined) return '';
  return `; expires=${days === -1 ? PAST : new Date(Date.now() + days * DAY_MS).toUTCString()}`;
}

const protection = () => (location.href.startsWith('https://') ? '; secure; SameSite=Lax' : '');

function parse(text: string): Map<string, string> {
  const cookies = new Map<string, string>();
  for (const piece of text.split(';')) {
    const [name = '', ...value] = piece.trim().split('=');
    if (name) cookies.set(name, value.join('='));
  }
  return cookies;
}

function probe(): boolean {
  write_document_cookie('testcookie=hello');
  const works = document.cookie.includes('testcookie');
  write_document_cookie(`testcookie=; expires=${PAST}`);
  return works;
}

function write_document_cookie(text: string): void {
  // biome-ignore lint/suspicious/noDocumentCookie: the other way to write one is asynchronous.
  document.cookie = text;
}
