import { KestroSSEType } from '@/constants/streams';
import { dehydrate_tree } from '@/db/hydrate';
import type { AskedCall, CallOutcome } from '@/lang/contracts/service';
import type { CallStream, StreamEvent } from '@/lang/contracts/stream';
import type { AuthorValue } from '@/lang/contracts/values';
import type { PromiseClass } from '@/u/shared/async/k_async';
import type { ExternalCall } from './ExternalCall';
import { CallStreamHandler } from './streams/CallStreamHandler';

/** Makes a call that streams, tells of each piece, and gives the finished value. */
export function fetch_stream(
  call: ExternalCall,
  asked: AskedCall,
  stream: CallStream,
): PromiseClass<CallOutcome> {
  const handler = new CallStreamHandler(call);
  const texts = new TextChunks();
  let has_begun = false;

  const tell = (event: StreamEvent) => {
    stream(event);
    const { data } = event;
    handler.onEvent(
      typeof data === 'string' ? { ...event, data } : { ...event, data: '', parsed: data },
    );
  };
  const tell_metadata = (type: 'metadata' | 'headers' | 'res', data?: AuthorValue) =>
    tell({ event: KestroSSEType.Metadata, data: { type, data } });
  const begin = () => {
    if (has_begun) return;
    has_begun = true;
    tell_metadata('metadata', { properties: dehydrate_tree(asked.properties ?? {}) });
  };
  const tell_text = (text: string) => {
    if (!text) return;
    begin();
    // Phones read every line break as a line feed: the server has the same text.
    tell({ event: KestroSSEType.Proxy, data: text.replace(/\r\n?/g, '\n') });
  };

  return call
    ._execute_async({ ...asked, stream_cb: (chunk) => tell_text(texts.whole_part(chunk)) })
    .then(
      ({ ret, properties }) => {
        const { body, headers, error, returned_an_error } = parts_of(ret);
        // What was not told piece by piece came as a whole.
        if (!has_begun && !returned_an_error && typeof body === 'string') tell_text(body);
        tell_text(texts.rest());
        begin();
        if (call.get_headers) tell_metadata('headers', headers ?? {});
        if (call.wrap_error && returned_an_error) {
          tell({
            event: KestroSSEType.Error,
            data: { type: 'wrapped', data: { error, returned_an_error } },
          });
        }
        tell_metadata('res');
        return { ret: handler.getStaticRes(), properties };
      },
      (error) => {
        if (has_begun) tell({ event: KestroSSEType.Error, data: { type: 'raw', data: error } });
        return error;
      },
    );
}

/** A call gives the text alone, or a record that tells of the reply's head, too. */
const parts_of = (result: AuthorValue) =>
  typeof result === 'object' && result !== null ? result : { body: result };

/** Bytes as text. What may belong to the next piece waits for it: half a letter, and the CR of a CR LF. */
class TextChunks {
  private readonly decoder = new TextDecoder();
  private held = '';

  whole_part(chunk: string | Uint8Array): string {
    const decoded =
      typeof chunk === 'string' ? chunk : this.decoder.decode(chunk, { stream: true });
    const text = this.held + decoded;
    this.held = text.endsWith('\r') ? '\r' : '';
    return this.held ? text.slice(0, -1) : text;
  }
  rest(): string {
    return this.held + this.decoder.decode();
  }
}
