import { SECOND_MS } from '@/constants/time';
import { HttpHeaderName } from './http_constants';

/** Milliseconds. */
export const FIRST_DELAY = 500;
const LONGEST_DOUBLED = 300_000;
/** A server that asks for no pause at all would be asked without end. */
const SHORTEST = 100;

/** How long to wait before the next attempt: as long as the server asks for, else the given delay. */
export function get_retry_after_millisecond(reply: XMLHttpRequest, delay: number): number {
  const text = reply.getResponseHeader(HttpHeaderName.RetryAfter)?.trim();
  if (!text) return delay;
  const seconds = Number(text);
  if (Number.isFinite(seconds)) return Math.max(seconds * SECOND_MS, SHORTEST);
  const until_date = Date.parse(text) - Date.now();
  return until_date >= 0 ? Math.max(until_date, SHORTEST) : delay;
}

export const doubled = (delay: number): number => Math.min(2 * delay, LONGEST_DOUBLED);
