import { SECOND_MS } from '@/constants/time';
import { LONGEST_TIMER } from '@/u/shared/async/keys';

const LONGEST_SILENCE_MS = 30 * SECOND_MS;

/**
 * Ends a transfer once nothing of it has moved for so many milliseconds; 0 waits for ever. A large
 * file on a slow road may take its time, so there is no limit for the whole.
 */
export function limit_silence(limit = LONGEST_SILENCE_MS) {
  const late = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;

  const renew = () => {
    clearTimeout(timer);
    if (!limit) return;
    const give_up = () => late.abort(new Error(`Nothing was received for ${limit} ms`));
    timer = setTimeout(give_up, Math.min(limit, LONGEST_TIMER));
  };
  const end = () => clearTimeout(timer);
  renew();
  return {
    /** Tells the transfer to end. */
    signal: late.signal,
    /** To be called whenever something has moved. */
    renew,
    end,
    /** For a request object that was sent with `renew` as its `onprogress`. */
    follow(request: XMLHttpRequest): void {
      late.signal.addEventListener('abort', () => request.abort());
      // Listening any earlier would make a browser ask the server for its consent first.
      request.upload?.addEventListener('progress', renew);
      request.addEventListener('loadend', end);
    },
  };
}

/** A reply with all that it holds, however long that takes to arrive. */
export async function fetch_whole(address: string, options?: RequestInit, limit?: number) {
  const { signal, renew, end } = limit_silence(limit);
  try {
    const response = await fetch(address, { ...options, signal });
    const reader = response.body?.getReader();
    const parts: Uint8Array<ArrayBuffer>[] = [];
    for (let part = await reader?.read(); part?.value; part = await reader?.read()) {
      parts.push(part.value);
      renew();
    }
    return { response, parts };
  } finally {
    end();
  }
}
