import { KestroSSEType, StreamFormat, StreamStatus } from '@/constants/streams';
import { StaticObject } from '@/db/values/StaticObject';
import type {
  StreamEnvelopeEvent,
  StreamOperationDef,
  StreamProcessorDef,
} from '@/lang/contracts/stream';
import type { AuthorValue } from '@/lang/contracts/values';
import { Box } from '@/u/shared/async/autorun';
import { PromiseClass } from '@/u/shared/async/k_async';
import { ensure_kestro_error, from_json_client } from '@/u/shared/errors';
import { is_record } from '@/u/shared/k_object';
import { StreamFields } from './StreamFields';
import { type ProcessedPiece, StreamProcessor } from './StreamProcessor';
import { getNestedVal, getStreamStates, merge } from './stream_utilities';
import type { TextStream } from './TextStream';

const OPERATIONS: ReadonlySet<string> = new Set<StreamOperationDef['type']>([
  'assign',
  'accumulate',
  'push',
  'stream_start',
  'stream_end',
]);

/** A call that streams, as the phone follows it. It is the call's value, too, until that is whole. */
export class CallStreamHandler {
  readonly ktype_id: string;
  readonly fields: StreamFields;
  readonly status = Box<StreamStatus>(StreamStatus.Waiting);
  readonly states = getStreamStates(this.status);
  /** Settled when the first piece is there, and when the last one is. */
  readonly promises = {
    active: new PromiseClass<this>(undefined, 'CallStreamHandler.active'),
    done: new PromiseClass<this>(undefined, 'CallStreamHandler.complete'),
  };
  /** What the server tells of the call: the `properties` that it was made with. */
  metadata: Record<string, AuthorValue> = {};
  /** The first failure. What comes behind it still counts, but the text has a gap. */
  error: unknown;
  private readonly def: StreamProcessorDef;
  private processor: StreamProcessor;
  /** A reply that broke off when the call was done has nothing more to tell. */
  private is_repeat = false;

  constructor(call: { ktype_id: string; stream_processor_def: StreamProcessorDef }) {
    this.ktype_id = call.ktype_id;
    this.def = call.stream_processor_def;
    this.processor = new StreamProcessor(this.def);
    this.fields = new StreamFields(this.def.fields);
  }

  onEvent({ event, data, parsed }: StreamEnvelopeEvent): void {
    if (this.is_repeat) return;
    if (event === KestroSSEType.Proxy) this.take(this.processor.processChunk(data));
    else if (event === KestroSSEType.Metadata) this.onMetadata(parsed);
    else if (event === KestroSSEType.Error) this.onError(parsed);
  }

  private take(pieces: ProcessedPiece[]): void {
    if (pieces.length > 0 && this.status.dangerously_peek() === StreamStatus.Waiting) {
      this.status.set(StreamStatus.Active);
      this.fields.setMetadata({ _returned_an_error: false });
      this.promises.active.resolve(this);
    }
    for (const { piece, ops } of pieces) {
      for (const operation of ops) {
        if (!OPERATIONS.has(operation.type)) continue;
        const value = operation.path ? getNestedVal(piece, operation.path) : piece;
        this.fields[operation.type](operation, value);
      }
    }
  }
  private onMetadata(record: AuthorValue): void {
    if (record?.type === 'metadata') this.metadata = merge(this.metadata, record.data ?? {});
    else if (record?.type === 'headers') this.fields.setMetadata(record.data, 'header');
    else if (record?.type === 'res') this.onEnd();
  }
  private onError(record: AuthorValue): void {
    if (record?.type === 'wrapped') {
      const { error, returned_an_error } = record.data ?? {};
      this.fields.setMetadata(error, 'error');
      this.fields.setMetadata({ _returned_an_error: returned_an_error });
      this.onEnd();
    } else if (record?.type === 'raw') {
      this.error ??= to_error(record.data);
    }
  }

  onEnd(): void {
    if (this.status.dangerously_peek() === StreamStatus.Done) return;
    this.take(this.processor.processEnd());
    this.status.set(StreamStatus.Done);
    this.fields.onEnd();
    this.promises.active.resolve(this);
    this.promises.done.resolve(this);
  }
  /** The reply broke off, and comes again from its beginning. */
  restart(): void {
    if (this.status.dangerously_peek() === StreamStatus.Done) {
      this.is_repeat = true;
      return;
    }
    this.processor = new StreamProcessor(this.def);
    this.metadata = {};
    this.error = undefined;
    this.fields.restart();
    this.status.set(StreamStatus.Waiting);
  }

  /** Live while the call streams; then the text or record that it has become. */
  getRes(): AuthorValue {
    return this.status() === StreamStatus.Done ? this.getStaticRes() : this.getResInstance();
  }
  getResInstance(): TextStream | this {
    return this.is_plain() ? this.fields.defaultTextStream : this;
  }
  getStaticRes(): string | StaticObject {
    return this.is_plain() ? this.fields.defaultTextStream.getStatic() : this.getStatic();
  }
  getStatic(): StaticObject {
    const data = { format: this.def.format, fields: this.fields.getStatic() };
    return new StaticObject(data, undefined, this.ktype_id);
  }
  dehydrate(): StaticObject {
    return this.getStatic();
  }
  private is_plain(): boolean {
    return this.def.format === StreamFormat.Plain;
  }
}

const to_error = (data: AuthorValue): unknown =>
  is_record(data) && typeof data.error_class === 'string'
    ? from_json_client(data as Parameters<typeof from_json_client>[0])
    : ensure_kestro_error(data);
