/*
 * Sends a request to a service and turns what happens into a reply: a failed connection or a long
 * silence becomes status code 0 with the reason as its body. The built request is awaited first,
 * then sent again with growing pauses while retries are left and the last reply allows one. A
 * single try follows redirects and reads the body piece by piece, telling the listener as it goes.
 * The first piece that is told rules out another try.
 */
import type { BuiltRequest, CallReply, HttpClient, OnChunk } from '@/lang/contracts/service';
import { is_retryable, was_not_begun } from '@/shared/is_retryable';
import { add_query } from '@/shared/url_parts';
import { PromiseClass } from '@/u/shared/async/k_async';
import { certified_fetch } from './certified_fetch.ts';
import { follow_redirects } from './follow_redirects.ts';

/** Milliseconds. */
const LONGEST_SILENCE = 30_000;
const FIRST_PAUSE = 500;

/** The server's own way to outside services. */
export const http_request: HttpClient = (request, on_chunk) => {
  const reply = new PromiseClass<CallReply>(undefined, 'a request to an outside service');
  new PromiseClass<BuiltRequest>(request).then((built) => {
    send_with_patience(built, on_chunk).then(
      (received) => reply.resolve(received),
      (error) => reply.reject(error),
    );
  }, reply.reject.bind(reply));
  return reply;
};

/** Whoever has heard a part of the reply must not hear it twice. */
async function send_with_patience(request: BuiltRequest, on_chunk?: OnChunk): Promise<CallReply> {
  // Retries are counted after the first try: 0 sends once, 2 sends three times at most.
  const { max_retries = 0, custom_retry_handler, only_once } = request;
  let has_begun = false;
  const tell: OnChunk = (chunk) => {
    has_begun = true;
    on_chunk?.(chunk);
  };
  for (let retry = 0; ; retry++) {
    // Without a listener nothing is told, so pieces that have arrived don't stand in the way of a
    // retry.
    const reply = await send(request, on_chunk && tell);
    // What may happen only once is repeated only if the reply shows that it was not begun.
    // Anything else is repeated after status code 0 or when `is_retryable` agrees.
    const may_pass = only_once
      ? was_not_begun(reply)
      : !reply.statusCode || is_retryable(null, reply, custom_retry_handler);
    if (retry >= max_retries || !may_pass || has_begun) return reply;
    // The pause doubles: 500 ms before the first retry, then 1000, then 2000 (500 * 2 ** 2).
    await new Promise((resolve) => setTimeout(resolve, FIRST_PAUSE * 2 ** retry));
  }
}

/** A reply that breaks off is none: half of it would pass for the whole. */
async function send(request: BuiltRequest, on_chunk?: OnChunk): Promise<CallReply> {
  const send_to = request.cert || request.key ? certified_fetch(request) : fetch;
  const { method = 'get', url, qs, encoding, timeout = LONGEST_SILENCE } = request;
  const silence = new AbortController();
  const end = () => silence.abort(new Error(`Nothing was received for ${timeout} ms`));
  let limit = setTimeout(end, timeout);
  try {
    const reply = await follow_redirects(send_to, add_query(url, qs), {
      method: method.toUpperCase(),
      ...content(request),
      signal: silence.signal,
    });
    const chunks: Uint8Array[] = [];
    // A reply such as 204 has no body at all; the empty list lets it pass as an empty one.
    for await (const chunk of reply.body ?? []) {
      // The limit is for silence, not for the whole reply: a long download goes on as long as its
      // pieces keep coming.
      clearTimeout(limit);
      limit = setTimeout(end, timeout);
      // The platform's bytes are of another world than those that the runtime knows.
      const bytes = new Uint8Array(chunk);
      chunks.push(bytes);
      // The body of an error is not told, so it doesn't spend the chance of a retry.
      if (reply.ok) on_chunk?.(bytes);
    }
    const body = await new Blob(chunks as BlobPart[]).arrayBuffer();
    return {
      statusCode: reply.status,
      statusMessage: reply.statusText,
      headers: Object.fromEntries(reply.headers),
      body:
        encoding === null ? new Uint8Array(new Uint8Array(body)) : new TextDecoder().decode(body),
    };
  } catch (error) {
    // `fetch` fails with a general message and keeps the real reason in `cause`. The error of the
    // silence has no cause, so its own message is used.
    const { message, cause } = error as Error;
    const { message: reason = message, code } = (cause ?? {}) as NodeJS.ErrnoException;
    return { statusCode: 0, body: reason, ...(code && { code }) };
  } finally {
    clearTimeout(limit);
  }
}

/** The content is the first of these: a value sent as JSON, a body as it stands, a form. */
function content({ method = 'get', headers, data, body, formData }: BuiltRequest): RequestInit {
  // `fetch` throws for a GET or HEAD that has a body, so any content is dropped here.
  if (/^(get|head)$/i.test(method)) return { headers };
  const type = Object.entries(headers ?? {}).find(
    ([name]) => name.toLowerCase() === 'content-type',
  );
  if (data !== undefined) {
    // A content type of the request's own is kept, however its name is capitalised. If it is not
    // JSON, `data` is sent as it stands.
    const is_json = !type || type[1].startsWith('application/json');
    return {
      headers: type ? headers : { ...headers, 'content-type': 'application/json' },
      body: is_json ? JSON.stringify(data) : data,
    };
  }
  if (body !== undefined) return { headers, body };
  if (!formData) return { headers };
  // `fetch` adds the multipart content type with its boundary, unless the headers already name a
  // type.
  const form = new FormData();
  for (const [name, value] of Object.entries(formData)) {
    const { filename } = value?.options ?? {};
    if (filename) form.append(name, new Blob([value.value]), filename);
    else form.append(name, value);
  }
  return { headers, body: form };
}
