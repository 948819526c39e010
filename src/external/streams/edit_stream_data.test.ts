/*
 * Tests how an author's choices for a streamed call are shown, stored and read back, along with
 * the helpers beneath: path notation, sample summaries, sample reduction, field names and types.
 * The central test sends the replies in tried through a store, a stored definition and a second
 * store, which must equal the first.
 */
import { expect, test } from 'vitest';
import { StreamFormat, TEXT_STREAM_KTYPE } from '@/constants/streams';
import {
  buildStreamProcessorDef,
  newEditStreamDataStore,
  type StreamInitialization,
} from './edit_stream_data';
import { getFlattenedPathArr, getFlattenedPathDisplay } from './flattened_path';
import * as types from './stream_field_types';
import { getMinimalSampleSet, getSampleSummary } from './stream_samples';

// Both directions are checked, since stored choices are found again by their path. The number 0 is
// written [0] and the key '0' is written .0, so the two stay apart.
test.each([
  [['parsed', 'choices', 0, 'delta'], 'parsed.choices[0].delta'],
  [[2, 'a.b', '"c"', '0'], '[2]["a.b"]["\\"c\\""].0'],
])('the path %j is written %s', (path, text) => {
  expect(getFlattenedPathDisplay(path)).toBe(text);
  expect(getFlattenedPathArr(text)).toEqual(path);
});

const words = ['Call', ' me', ' Ish', 'mael', '.', ''];
const says = (text: unknown) => ({ text });

// The six words hold one blank, which leaves five that count, just enough to be joined as text. In
// the second row six values count but only two differ, fewer than half, so they are listed. In the
// third, null and 0 don't count and three tokens remain, too few for a text.
test.each<[unknown[], string, string]>([
  [words.map(says), 'string', 'Call me Ishmael.'],
  [['a', 'b', 'a', 'b', 'a', 'b'].map(says), 'string', 'a, b'],
  [
    [says(null), {}, says([]), says({}), says(0)],
    'string',
    'null, [Empty], [Empty Array], [Empty Object], 0',
  ],
  [[], 'string', '[Empty]'],
])('%j of the type %s says "%s"', (samples, type, summary) => {
  expect(getSampleSummary(samples, ['text'], type)).toBe(summary);
});

test('of many samples those stay that show something new', () => {
  // The second and fourth samples repeat a known shape. { c: true } brings a new property and also
  // shows that a can be absent; after it { a: 4 } adds nothing.
  const samples = [{ a: 1 }, { a: 2 }, { a: 1, b: 'x' }, { a: 3 }, { c: true }, { a: 4 }];
  expect(getMinimalSampleSet(samples)).toEqual([{ a: 1 }, { a: 1, b: 'x' }, { c: true }]);
});

const event = (text: string) => ({
  event: 'word',
  data: JSON.stringify({ text }),
  parsed: { text },
});
/**
 * Schema properties go by flattened key. The data property gives no entry because parsed.text
 * tells it in parts, which is why the first entry is called data.text. The end variant has no
 * schema, so it gets no entries and adds only its first sample to the raw sample.
 */
const tried: Record<string, StreamInitialization> = {
  events: {
    format: StreamFormat.Events,
    variants: {
      word: {
        name: 'word',
        cond: { '==': [{ var: 'event' }, 'word'] },
        schema: { properties: { data: { type: 'string' }, 'parsed.text': { type: 'string' } } },
        samples: ['Call', ' me'].map(event),
      },
      end: { name: 'end', samples: [{ event: 'end', data: 'a\nb' }] },
    },
  },
  lines: {
    format: StreamFormat.JSONLines,
    variants: {
      line: {
        name: 'line',
        schema: { properties: { text: { type: 'string' } } },
        samples: ['Call', ' me'].map(says),
      },
    },
  },
};

test.each([
  ['events', 'data.text', 'event: word\ndata: {"text":"Call"}\n\nevent: end\ndata: a\ndata: b\n\n'],
  ['lines', 'text', '{\n  "text": "Call"\n}\n'],
])(
  'what an author chose for a call with %s is there when he opens it again',
  (kind, name, sample) => {
    const came = tried[kind] as StreamInitialization;
    const store = newEditStreamDataStore(came, null, { wrap_error: true });
    const [first] = Object.values(store.variants);
    // Two samples are too few for a text, so they are listed; the second space belongs to ' me'.
    expect(first?.entries).toMatchObject([{ name, summary: 'Call,  me' }]);
    const opDef = { type: 'push', field: 'default_stream' } as const;
    Object.assign(first?.entries[0] ?? {}, { opDef });
    const stored = buildStreamProcessorDef(store, came);
    // One handler is left, as variants without a chosen operation are dropped. The sample ' me'
    // has the shape of 'Call' and is left out of the raw sample.
    expect(stored).toMatchObject({ handlers: [{ ops: [opDef] }], rawSample: sample });
    // Only caption and type are stored, so the default field's required mark is gone.
    expect(stored.fields.default_stream).toEqual({
      caption: 'text stream',
      ret_ktype: TEXT_STREAM_KTYPE,
    });
    // Handlers find their variant by an equal condition, where a missing one counts as null; the
    // lines variant relies on that.
    expect(newEditStreamDataStore(came, stored, { wrap_error: true }).variants).toEqual(
      store.variants,
    );
  },
);

// Two blanks pass the check of characters and fail only because nothing is left after trimming.
test.each([
  ['first reply-2', true],
  ['  ', false],
  ['taken', false],
  ['a.b', false],
])('a field may be called "%s": %s', (name, may_be) => {
  expect(types.isValidFieldName(name, ['taken'])).toBe(may_be);
});

test('fields take what fits their type', () => {
  // An array has no field type of its own and falls back to text.
  expect(['integer', 'array', 'boolean'].map(types.schemaTypeToStreamKtype)).toEqual([
    ...['number', 'text', 'sys.bool'],
  ]);
  expect(types.matchKtypeToSchemaType('number', ['null', 'integer'])).toBe(true);
  expect(types.matchKtypeToSchemaType('text', 'number')).toBe(false);
  expect(types.isKtypeAllowedForOp('accumulate', 'text')).toBe(false);
});
