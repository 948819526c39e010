import { createParser, type EventSourceMessage, type EventSourceParser } from 'eventsource-parser';
import { StreamFormat } from '@/constants/streams';
import type { AuthorValue } from '@/lang/contracts/values';
import { tryParse } from './stream_utilities';

interface ParserOptions {
  /** Adds to each server-sent event the value of its data. */
  parseData?: boolean;
  /** Told of what can't be read, which gives no piece. */
  onError?(error: unknown): void;
}

/** Cuts a reply into pieces. What a chunk leaves unfinished, a later one completes. */
export abstract class ChunkParser {
  protected buffer: AuthorValue[] = [];
  protected readonly onError: ParserOptions['onError'];

  constructor(options: ParserOptions = {}) {
    this.onError = options.onError;
  }

  /** The pieces that the text completes. */
  parseChunk(text: string): AuthorValue[] {
    this.buffer = [];
    if (text) this.read(text);
    return this.buffer;
  }
  /** The piece that only the end of the reply completes. */
  parseEnd(): AuthorValue[] {
    return [];
  }
  protected abstract read(text: string): void;
}

export class SSEChunkParser extends ChunkParser {
  private readonly parser: EventSourceParser;

  constructor(options: ParserOptions = {}) {
    super(options);
    this.parser = createParser({
      onEvent: (event) => this.buffer.push(options.parseData ? with_value(event) : event),
      onError: (error) => this.onError?.(error),
    });
  }
  protected read(text: string): void {
    this.parser.feed(text);
  }
}

function with_value(event: EventSourceMessage) {
  const parsed = /^[[{]/.test(event.data) ? tryParse(event.data) : undefined;
  return parsed === undefined ? event : { ...event, parsed };
}

export class JSONLinesParser extends ChunkParser {
  private unfinished = '';

  protected read(text: string): void {
    const lines = (this.unfinished + text).split('\n');
    this.unfinished = lines.pop() ?? '';
    for (const line of lines) {
      if (!line.trim()) continue;
      try {
        this.buffer.push(JSON.parse(line));
      } catch (error) {
        this.onError?.(error);
      }
    }
  }
  /** Many services write no line break behind the last line. */
  override parseEnd(): AuthorValue[] {
    return this.parseChunk('\n');
  }
}

/** None for a format whose chunks are the pieces. */
export function getStreamParser(format: string, options?: ParserOptions): ChunkParser | undefined {
  if (format === StreamFormat.Events) return new SSEChunkParser(options);
  if (format === StreamFormat.JSONLines) return new JSONLinesParser(options);
  return undefined;
}

/** The pieces of a whole reply. */
export function parseFullRaw(raw: string, format: string, options?: ParserOptions): AuthorValue[] {
  const parser = getStreamParser(format, options);
  if (!parser) return [raw];
  const is_open = format === StreamFormat.Events && !raw.endsWith('\n\n');
  const pieces = parser.parseChunk(is_open ? `${raw}\n\n` : raw);
  return [...pieces, ...parser.parseEnd()];
}
