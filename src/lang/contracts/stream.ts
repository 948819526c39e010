import type { KestroSSEType, StreamFormat } from '@/constants/streams';
import type { AuthorValue } from './values';

/*
 * How the app's server answers piece by piece, when the request accepts "text/event-stream":
 * server-sent events, each a `StreamEvent`. One reply carries several streams, the children. The
 * event's name is its type, of a child followed by a space and the child's id:
 *
 *   event: metadata summarize
 *   data: {"type":"metadata","data":{"properties":{"number":"978"}}}
 *
 *   event: proxy summarize
 *   data: Once upon
 *
 *   event: metadata summarize
 *   data: {"type":"res","data":"Once upon a time"}
 *
 * The data of "proxy" is raw text, that of the others a JSON record. A reader joins lines of data
 * with a line feed, so the writer must not cut a CR LF in two, nor a letter.
 *
 * The child of POST "server://apiservice/doapicallfromserver" may have any id. Those of POST
 * "server://workflow/start" are the ids of actions, after those of the triggers that led there:
 * "trigger.trigger.action".
 */

export type StreamEvent =
  /** Of a child: what the outside service has written, just as it came. */
  | { event: typeof KestroSSEType.Proxy; data: string }
  | { event: typeof KestroSSEType.Metadata; data: StreamMetadata }
  | { event: typeof KestroSSEType.Error; data: StreamError };

export type StreamMetadata =
  /** Of the whole: a part of the request's final reply, merged with those before. Of a child: its end. */
  | { type: 'res'; data?: AuthorValue }
  /** Of a call: the dehydrated `properties` with which it was made. */
  | { type: 'metadata'; data: { properties?: Record<string, AuthorValue> } }
  /** Those of the outside service's reply. */
  | { type: 'headers'; data: Record<string, string> }
  /** Of an action: its outcome, by its id as in `WorkflowCallOutcome`. */
  | { type: 'stepRes'; data: AuthorValue };

export type StreamError =
  /** A refusal that the app wants to see as data. It ends the call. */
  | { type: 'wrapped'; data: { error: WrappedError; returned_an_error: boolean } }
  /** A failure (an `ErrorRecord`). What comes behind it still counts, but the call fails with it. */
  | { type: 'raw'; data: AuthorValue };

export interface WrappedError {
  status_code: number;
  status_message?: string;
  body: string | null;
}

/** Where a call that streams tells what it gets. Who makes it names the child. */
export type CallStream = (event: StreamEvent) => void;

/** One event as a client of the stream reads it. */
export interface StreamEnvelopeEvent {
  /** The type alone. */
  event?: string;
  /** None for what concerns the whole reply. */
  childId?: string;
  data: string;
  id?: string;
  /** The data's value, when it is JSON. */
  parsed?: AuthorValue;
}

/** How the pieces of a reply become a value. Stored in the definition of a call that streams. */
export interface StreamProcessorDef {
  format: StreamFormat;
  fields: Record<string, StreamFieldDef>;
  handlers: StreamHandlerDef[];
  /** The editor's sample of a reply. */
  rawSample?: string;
}

export interface StreamFieldDef {
  caption: string;
  /** One of `STREAM_FIELD_KTYPES`. */
  ret_ktype: string;
  required?: boolean;
  hidden?: boolean;
}

export interface StreamHandlerDef {
  /** A rule of JSON Logic that the piece must fulfil; null for every piece. */
  cond?: AuthorValue;
  ops: StreamOperationDef[];
}

export interface StreamOperationDef {
  type: 'push' | 'assign' | 'accumulate' | 'stream_start' | 'stream_end';
  /** The field or text stream that it changes. */
  field: string;
  /** Leads from the piece to the value; the whole piece without one. */
  path?: Array<string | number>;
}
