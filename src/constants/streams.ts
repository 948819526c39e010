/** How an outside service writes a reply that comes piece by piece: by media type. */
export const StreamFormat = {
  /** Every chunk is a piece. */
  Plain: 'text/plain',
  /** Every server-sent event is a piece. */
  Events: 'text/event-stream',
  /** The value of every line is a piece. */
  JSONLines: 'application/x-ndjson',
} as const;
export type StreamFormat = (typeof StreamFormat)[keyof typeof StreamFormat];

export const StreamStatus = {
  Waiting: 'waiting',
  Active: 'active',
  Done: 'done',
} as const;
export type StreamStatus = (typeof StreamStatus)[keyof typeof StreamStatus];

/** The kinds of event by which the app's server streams a reply (`lang/contracts/stream`). */
export const KestroSSEType = {
  Proxy: 'proxy',
  Metadata: 'metadata',
  Error: 'error',
} as const;
export type KestroSSEType = (typeof KestroSSEType)[keyof typeof KestroSSEType];

export const SSE_FIELDS = ['event', 'data', 'id', 'retry'] as const;

/** The data type of a text that is still being written. */
export const TEXT_STREAM_KTYPE = 'api.apiconnector2.text_stream';

interface StreamFieldKtype {
  /** What a field of the type holds. */
  jsType: 'TextStream' | 'string' | 'number' | 'boolean';
  display: string;
  /** The types of sample values that fit, as JSON schemas name them. */
  acceptedTypes: readonly string[];
}

/** The data types that a field of a streamed result may have. */
export const STREAM_FIELD_KTYPE_MAP: Readonly<Record<string, StreamFieldKtype>> = {
  [TEXT_STREAM_KTYPE]: {
    jsType: 'TextStream',
    display: 'text stream',
    acceptedTypes: ['string'],
  },
  text: { jsType: 'string', display: 'text', acceptedTypes: ['string'] },
  number: { jsType: 'number', display: 'number', acceptedTypes: ['number'] },
  'sys.bool': { jsType: 'boolean', display: 'yes / no', acceptedTypes: ['boolean'] },
};
export const STREAM_FIELD_KTYPES = Object.keys(STREAM_FIELD_KTYPE_MAP);

/** What can be asked of every value that streams. */
export const STREAM_KTYPE_STATES = ['is_done', 'is_waiting', 'is_streaming'] as const;

/** The text stream that every streamed result has. */
export const INITIAL_TEXT_STREAM_FIELD_KEY = 'default_stream';

/** The kind of event that the editor offers for those without a name. */
export const MISC_EVENT_KEY = 'misc';
export const MISC_EVENT_TITLE = 'Generic Event';
