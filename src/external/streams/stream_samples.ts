/*
 * Condenses the samples of a tried call for display and storage. getSampleSummary reads one path
 * out of every sample and words the result as a list or a running text; getMinimalSampleSet picks
 * the samples worth keeping by comparing schemas, and serialize writes such a piece in the
 * notation of its format.
 */
import { areSchemasEqual, createCompoundSchema, type Schema } from 'genson-js';
import { StreamFormat } from '@/constants/streams';
import type { AuthorValue } from '@/lang/contracts/values';
import { own } from '@/u/shared/k_object';
import type { Path } from './flattened_path';
import type { SchemaType } from './stream_field_types';
import { EMPTY_ARR_TOKEN, EMPTY_OBJ_TOKEN, EMPTY_TOKEN } from './stream_operations';

/* What an author sees of the pieces that came while he tried a call. */

/** So many different words are read as one text. */
const LEAST_FOR_TEXT = 5;

function value_at(piece: AuthorValue, path: Path): AuthorValue {
  // A step into a string or number gives undefined, so a path that fits only some samples doesn't
  // throw.
  const value = path.reduce<AuthorValue>(
    (place, key) => (typeof place === 'object' ? own(place, String(key)) : undefined),
    piece,
  );
  // Missing and empty values become visible words, or they would leave gaps in the list. Null
  // stays as it is.
  if (value === undefined) return EMPTY_TOKEN;
  if (typeof value !== 'object' || value === null || Object.keys(value).length) return value;
  return Array.isArray(value) ? EMPTY_ARR_TOKEN : EMPTY_OBJ_TOKEN;
}

const shown = (value: AuthorValue): string =>
  typeof value === 'object' && value !== null ? JSON.stringify(value) : String(value);

/** Tells what stands at the path: a text that comes word by word is put together. */
export function getSampleSummary(samples: AuthorValue[], path: Path, type: SchemaType): string {
  if (!samples.length) return EMPTY_TOKEN;
  const values = samples.map((sample) => value_at(sample, path));
  // Compared as written, so two equal records count once though they are different objects.
  const distinct = new Set(values.map(shown));
  // Blank strings, null, 0 and false say nothing about whether words are coming, so they don't
  // count.
  const counted = values.filter((value) => (typeof value === 'string' ? value.trim() : value));
  // At least half must differ: of eight values four distinct ones are enough, three are not. This
  // keeps a recurring label from being read as prose.
  const is_text =
    type === 'string' &&
    counted.length >= LEAST_FOR_TEXT &&
    new Set(counted).size >= counted.length / 2;
  if (!is_text) return [...distinct].join(', ');
  // Joins from values, not counted, because the blanks between words belong to the text.
  return values.filter((value) => typeof value === 'string').join('');
}

/** The first samples that together show all that can come. */
export function getMinimalSampleSet(
  samples: AuthorValue[],
  target: Schema = createCompoundSchema(samples),
): AuthorValue[] {
  const kept: AuthorValue[] = [];
  let known: Schema | undefined;
  for (const sample of samples) {
    // The schema covers all kept samples and this one. If it equals the known one, the sample adds
    // nothing; a sample that lacks a property so far present in all does add something, as the
    // property becomes optional.
    const schema = createCompoundSchema([...kept, sample]);
    if (known && areSchemasEqual(schema, known)) continue;
    kept.push(sample);
    known = schema;
    // Later samples can't add to a schema that already covers all, which spares the costly
    // comparisons.
    if (areSchemasEqual(known, target)) break;
  }
  return kept;
}

interface ServerSentEvent {
  event?: string;
  id?: string;
  data?: string;
}

/**
 * Each line of the data needs its own data: prefix, and the last element yields the blank line
 * that ends an event: 'a\nb' becomes 'data: a\ndata: b\n\n'.
 */
export const serializeSSE = ({ event, id, data = '' }: ServerSentEvent): string =>
  [
    ...(event ? [`event: ${event}`] : []),
    ...(id ? [`id: ${id}`] : []),
    ...data.split('\n').map((line) => `data: ${line}`),
    '\n',
  ].join('\n');

export const serializeJSONLine = (value: AuthorValue): string =>
  `${JSON.stringify(value, null, 2)}\n`;

/** The piece as it came. */
export function serialize(format: StreamFormat, piece: AuthorValue): string {
  // Only event, id and data are written; the parsed value that the parser added is left out.
  if (format === StreamFormat.Events) return serializeSSE(piece);
  return format === StreamFormat.JSONLines ? serializeJSONLine(piece) : piece;
}
