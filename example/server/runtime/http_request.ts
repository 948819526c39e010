import type { BuiltRequest, CallReply, HttpClient, OnChunk } from '@/lang/contracts/service';
import { is_retryable, was_not_begun } from '@/shared/is_retryable';
import { add_query } from '@/shared/url_parts';
import { PromiseClass } from '@/u/shared/async/k_async';
import { follow_redirects, type Send } from './follow_redirects.ts';
import { own_fetch } from './own_fetch.ts';
import { text_of_reply } from './text_of_bytes.ts';

/** Milliseconds. */
const LONGEST_SILENCE = 30_000;
const FIRST_PAUSE = 500;

/** In bytes, as unpacked: a small reply may hold a very large one. */
const LARGEST_REPLY = 100_000_000;
/** What another try would not change. */
const FINAL = ['EACCES', 'EFBIG', 'ERR_INVALID_URL'];

/**
 * The server's own way to outside services. Those that the app's author has not named may be a user's
 * choice, and have to be public.
 */
export const http_client = (is_named: (url: URL) => boolean = () => true): HttpClient => {
  const way_by =
    (means: Pick<BuiltRequest, 'cert' | 'key'>): Send =>
    (url, init) => {
      const is_open = !is_named(new URL(url));
      const is_plain = !is_open && !means.cert && !means.key;
      return is_plain ? fetch(url, init) : own_fetch({ ...means, is_open })(url, init);
    };
  return (request, on_chunk) => {
    const reply = new PromiseClass<CallReply>(undefined, 'a request to an outside service');
    new PromiseClass<BuiltRequest>(request).then((built) => {
      const follow = (url: string, init: RequestInit) =>
        follow_redirects(way_by({ cert: built.cert, key: built.key }), url, init, way_by({}));
      send_with_patience(follow, built, on_chunk).then(
        (received) => reply.resolve(received),
        (error) => reply.reject(error),
      );
    }, reply.reject.bind(reply));
    return reply;
  };
};

/** Whoever has heard a part of the reply must not hear it twice. */
async function send_with_patience(
  follow: Send,
  request: BuiltRequest,
  on_chunk?: OnChunk,
): Promise<CallReply> {
  const { max_retries = 0, custom_retry_handler, only_once } = request;
  let has_begun = false;
  const tell: OnChunk = (chunk) => {
    has_begun = true;
    on_chunk?.(chunk);
  };
  for (let retry = 0; ; retry++) {
    const reply = await send(follow, request, on_chunk && tell);
    const may_pass = only_once
      ? was_not_begun(reply)
      : !reply.statusCode || is_retryable(null, reply, custom_retry_handler);
    const is_last = retry >= max_retries || has_begun || FINAL.includes(reply.code ?? '');
    if (is_last || !may_pass) return reply;
    await new Promise((resolve) => setTimeout(resolve, FIRST_PAUSE * 2 ** retry));
  }
}

/** A reply that breaks off is none: half of it would pass for the whole. */
async function send(follow: Send, request: BuiltRequest, on_chunk?: OnChunk): Promise<CallReply> {
  const { method = 'get', url, qs, encoding, timeout = LONGEST_SILENCE } = request;
  const silence = new AbortController();
  const end = () => silence.abort(new Error(`Nothing was received for ${timeout} ms`));
  let limit = setTimeout(end, timeout);
  try {
    const reply = await follow(add_query(url, qs), {
      method: method.toUpperCase(),
      ...content(request),
      signal: silence.signal,
    });
    const chunks: Uint8Array[] = [];
    let size = 0;
    for await (const chunk of reply.body ?? []) {
      clearTimeout(limit);
      limit = setTimeout(end, timeout);
      // The platform's bytes are of another world than those that the runtime knows.
      const bytes = new Uint8Array(chunk);
      size += bytes.length;
      if (size > LARGEST_REPLY) throw too_large();
      chunks.push(bytes);
      if (reply.ok) on_chunk?.(bytes);
    }
    const bytes = new Uint8Array(await new Blob(chunks as BlobPart[]).arrayBuffer());
    return {
      statusCode: reply.status,
      statusMessage: reply.statusText,
      headers: Object.fromEntries(reply.headers),
      body:
        encoding === null
          ? new Uint8Array(bytes)
          : text_of_reply(bytes, reply.headers.get('content-type')),
    };
  } catch (error) {
    const { message, cause = error } = error as Error;
    const { message: reason = message, code } = cause as NodeJS.ErrnoException;
    return { statusCode: 0, body: reason, ...(code && { code }) };
  } finally {
    clearTimeout(limit);
  }
}

const too_large = () =>
  Object.assign(new Error(`The reply has more than ${LARGEST_REPLY / 1_000_000} MB`), {
    code: 'EFBIG',
  });

/** The content is the first of these: a value sent as JSON, a body as it stands, a form. */
function content({ method = 'get', headers, data, body, formData }: BuiltRequest): RequestInit {
  if (/^(get|head)$/i.test(method)) return { headers };
  const type = Object.entries(headers ?? {}).find(
    ([name]) => name.toLowerCase() === 'content-type',
  );
  if (data !== undefined) {
    const is_json = !type || type[1].startsWith('application/json');
    return {
      headers: type ? headers : { ...headers, 'content-type': 'application/json' },
      body: is_json ? JSON.stringify(data) : data,
    };
  }
  if (body !== undefined) return { headers, body };
  if (!formData) return { headers };
  const form = new FormData();
  for (const [name, value] of Object.entries(formData)) {
    const { filename } = value?.options ?? {};
    if (filename) form.append(name, new Blob([value.value]), filename);
    else form.append(name, value);
  }
  return { headers, body: form };
}
