/*
 * Collects what one streamed call delivers: growing texts as TextStream objects, other values in a
 * map. CallStreamHandler picks an operation by its type for every piece, adds headers and errors
 * through setMetadata, and finishes with onEnd. Until then get withholds the values in the map,
 * while getStatic copies out whatever has come so far.
 */
import {
  INITIAL_TEXT_STREAM_FIELD_KEY,
  StreamStatus,
  TEXT_STREAM_KTYPE,
} from '@/constants/streams';
import type { StreamFieldDef, StreamOperationDef } from '@/lang/contracts/stream';
import type { AuthorValue } from '@/lang/contracts/values';
import { ensure_ready, MakeKey } from '@/u/shared/async/k_async';
import { own } from '@/u/shared/k_object';
import { is_of_stream_ktype } from './stream_utilities';
import { TextStream } from './TextStream';

type Operation = Pick<StreamOperationDef, 'field'>;

/** The fields of a streamed result. Texts can be read as they grow, all others when the stream ends. */
export class StreamFields {
  readonly fieldDefs: Readonly<Record<string, StreamFieldDef>>;
  /**
   * Exists even when the definition names no fields, since a call of plain format gives this
   * stream as its whole value. It must stand above textStreams, whose initializer uses it.
   */
  readonly defaultTextStream = new TextStream();
  readonly textStreams = new Map([
    [INITIAL_TEXT_STREAM_FIELD_KEY as string, this.defaultTextStream],
  ]);
  private readonly fields = new Map<string, AuthorValue>();
  private readonly endKey = MakeKey(null, 'Stream ended key');

  constructor(fieldDefs: Readonly<Record<string, StreamFieldDef>> = {}) {
    this.fieldDefs = fieldDefs;
    for (const [name, { ret_ktype }] of Object.entries(fieldDefs)) {
      // A definition may name the default field too; replacing its stream would part
      // defaultTextStream from the one that push feeds.
      if (ret_ktype !== TEXT_STREAM_KTYPE || this.textStreams.has(name)) continue;
      this.textStreams.set(name, new TextStream());
    }
  }

  // The operations, by the names that definitions use. What doesn't fit the field changes nothing.

  assign({ field }: Operation, value: AuthorValue): void {
    const ktype_id = own(this.fieldDefs, field)?.ret_ktype;
    if (ktype_id && is_of_stream_ktype(value, ktype_id)) this.fields.set(field, value);
  }
  accumulate({ field }: Operation, value: AuthorValue): void {
    if (own(this.fieldDefs, field)?.ret_ktype !== 'number' || typeof value !== 'number') return;
    // Starts from 0 or from what was assigned before: 3 and then 4 give 7.
    this.fields.set(field, (this.fields.get(field) ?? 0) + value);
  }
  push({ field }: Operation, value: AuthorValue): void {
    const stream = this.textStreams.get(field);
    if (!stream || typeof value !== 'string') return;
    // Makes the stream active by itself, so a text needs no stream_start before its first push.
    stream.setStatus(StreamStatus.Active);
    stream.onText(value);
  }
  stream_start({ field }: Operation): void {
    this.textStreams.get(field)?.setStatus(StreamStatus.Active);
  }
  stream_end({ field }: Operation): void {
    this.textStreams.get(field)?.onEnd();
  }

  /** Keeps what the definition has a field for: "status_code" as "_error_status_code", say. */
  setMetadata(record: Readonly<Record<string, AuthorValue>> | null | undefined, prefix?: string) {
    for (const [key, value] of Object.entries(record ?? {})) {
      const name = prefix ? `_${prefix}_${key}` : key;
      // The type isn't checked here but in get, so a value that doesn't fit reads as undefined
      // there and still appears in getStatic.
      if (own(this.fieldDefs, name)) this.fields.set(name, value);
    }
  }

  get(name: string | null | undefined, ktype_id: string): AuthorValue {
    if (!name) return undefined;
    if (ktype_id === TEXT_STREAM_KTYPE) return this.textStreams.get(name);
    // Asked only after the case for texts, so that whoever reads a text need not wait for the end.
    if (!ensure_ready(this.endKey)) return undefined;
    const value = this.fields.get(name);
    return is_of_stream_ktype(value, ktype_id) ? value : undefined;
  }
  getStatic(): Record<string, AuthorValue> {
    const texts = Array.from(this.textStreams, ([name, stream]) => [name, stream.getStatic()]);
    // Texts come last and win over a plain value of the same name.
    return Object.fromEntries([...this.fields, ...texts]);
  }

  onEnd(): void {
    // Texts are closed before the key turns, so that a reader waiting for the end finds them
    // complete.
    for (const stream of this.textStreams.values()) stream.onEnd();
    this.endKey.turn();
  }
  /**
   * Keeps the same TextStream objects, so those who hold one go on following it. The end key needs
   * no reset, because CallStreamHandler restarts only a stream that isn't done.
   */
  restart(): void {
    this.fields.clear();
    for (const stream of this.textStreams.values()) stream.restart();
  }
}
