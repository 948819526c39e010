import type { StreamEvent } from '../../../src/lang/contracts/stream.ts';
import type { TellText } from '../runtime/host.ts';

type EventStream = ReturnType<typeof event_stream>;

/** As server-sent events are written. A reader joins the lines of data with a line feed. */
function text_of({ event, data }: StreamEvent, child: string): string {
  const text = typeof data === 'string' ? data : JSON.stringify(data);
  const lines = text.split(/\r\n|\r|\n/).map((line) => `data: ${line}\n`);
  return `event: ${child ? `${event} ${child}` : event}\n${lines.join('')}\n`;
}

/** A reply that begins with its first event. */
export function event_stream() {
  let begin = () => {};
  const has_begun = new Promise<'begun'>((resolve) => {
    begin = () => resolve('begun');
  });
  let controller: ReadableStreamDefaultController<Uint8Array> | undefined;
  const encoder = new TextEncoder();
  const body = new ReadableStream<Uint8Array>({
    start(own) {
      controller = own;
    },
    cancel() {
      controller = undefined;
    },
  });

  return {
    /** Without a child, the event concerns the whole reply. */
    tell(event: StreamEvent, child = ''): void {
      controller?.enqueue(encoder.encode(text_of(event, child)));
      begin();
    },
    /** Where nothing was told until then, the finished reply goes out as it is. */
    async reply(finished: Promise<Response>): Promise<Response> {
      const first = await Promise.race([has_begun, finished]);
      if (first !== 'begun') return first;
      const end = () => controller?.close();
      finished.then(end, (error) => controller?.error(error));
      return new Response(body, { headers: { 'content-type': 'text/event-stream' } });
    },
  };
}

/** Takes the events of an app's runtime. */
export const tell_child =
  (stream: EventStream): TellText =>
  (child, event) =>
    stream.tell(JSON.parse(event), child);

export const accepts_stream = ({ headers }: Request): boolean =>
  (headers.get('accept') ?? '').includes('text/event-stream');
