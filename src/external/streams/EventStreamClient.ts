import { createParser } from 'eventsource-parser';
import type { StreamEnvelopeEvent } from '@/lang/contracts/stream';
import type { StreamClient } from '@/mobile/services/request_options';
import { tryParse } from './stream_utilities';

/** Milliseconds in which a screen draws once. */
const FRAME = 16;

/** Reads a reply of server-sent events while it arrives. */
export abstract class EventStreamClient implements StreamClient {
  /** The reply has ended. */
  done = false;
  /** Events have come. A server may also answer with an ordinary reply. */
  is_streamed = false;
  /** The one that is being read: when a reply breaks off, another request brings it anew. */
  private request: XMLHttpRequest | null = null;
  /** So much of its text is parsed. */
  private position = 0;
  private next_read: ReturnType<typeof setTimeout> | undefined;
  private readonly parser = createParser({
    onEvent: ({ event, data, id }) => {
      this.is_streamed = true;
      this.onEvent({ event, data, id, parsed: tryParse(data) });
    },
  });

  /** Each event of the reply, once, in order. */
  abstract onEvent(event: StreamEnvelopeEvent): void;
  /** Forgets what a reply that broke off has told. */
  protected abstract restart(): void;

  /**
   * Cutting off what is new costs the length of the whole text, and there may be thousands of
   * pieces: so they are read together, as often as somebody could see them.
   */
  onProgress({ target }: ProgressEvent): void {
    if (target !== this.request) {
      const is_repeat = !!this.request;
      this.request = target as XMLHttpRequest;
      this.position = 0;
      this.parser.reset();
      if (is_repeat) this.restart();
    }
    this.next_read ??= setTimeout(() => this.read(), FRAME);
  }

  onEnd(): unknown {
    this.read();
    this.done = true;
    return undefined;
  }

  private read(): void {
    clearTimeout(this.next_read);
    this.next_read = undefined;
    const text = this.request?.responseText ?? '';
    const start = this.position;
    this.position = text.length;
    if (text.length > start) this.parser.feed(text.slice(start));
  }
}
