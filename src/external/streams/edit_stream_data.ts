import equal from 'fast-deep-equal';
import type { Schema } from 'genson-js';
import { StreamFormat } from '@/constants/streams';
import type {
  StreamFieldDef,
  StreamHandlerDef,
  StreamOperationDef,
  StreamProcessorDef,
} from '@/lang/contracts/stream';
import type { AuthorValue } from '@/lang/contracts/values';
import { LUID } from '@/u/shared/ids';
import { own } from '@/u/shared/k_object';
import { getFlattenedPathArr, getFlattenedPathDisplay, type Path } from './flattened_path';
import { DEFAULT_FIELDS, ERROR_FIELDS } from './stream_defs';
import type { SchemaType } from './stream_field_types';
import { DEFAULT_STREAM_FIELD_KTYPE } from './stream_operations';
import { getMinimalSampleSet, getSampleSummary, serialize } from './stream_samples';

/*
 * While an author makes a call that streams, the editor tries it, and he chooses what happens to each part
 * of what came. What he chose is stored with the call.
 */

type Fields = Record<string, StreamFieldDef>;
type Properties = Record<string, { type?: SchemaType }>;

/** What came when the call was tried: each variant is one kind of piece. */
export interface StreamInitialization {
  format: StreamFormat;
  variants: Record<string, StreamVariant>;
  /** The schema of the reply's headers. */
  headers?: Schema;
}
interface StreamVariant {
  name: string;
  /** A rule of JSON Logic that tells the variant's pieces; null for all. */
  cond?: AuthorValue;
  /** With its properties by flattened key. */
  schema?: { properties?: Properties };
  samples: AuthorValue[];
}

/** What the author has before him. */
interface EditStreamDataStore {
  variants: Record<string, { name: string; cond?: AuthorValue; entries: StreamEntry[] }>;
  fields: Fields;
}
/** One property of a variant's pieces. */
interface StreamEntry {
  name: string;
  /** What its samples say. */
  summary: string;
  /** What happens to it. */
  opDef?: Pick<StreamOperationDef, 'type' | 'field'>;
  path: Path;
  type: SchemaType;
}

export function newEditStreamDataStore(
  { format, variants, headers }: StreamInitialization,
  stored: Partial<StreamProcessorDef> | null | undefined,
  { wrap_error = false, get_headers = false } = {},
): EditStreamDataStore {
  const { fields = {}, handlers = [] } = stored?.format ? stored : {};
  const own_fields = Object.entries(fields).filter(([name]) => !name.startsWith('_'));
  const handler_of = (cond: AuthorValue) =>
    handlers.find((handler) => equal(handler.cond ?? null, cond ?? null));
  return {
    variants: Object.fromEntries(
      Object.entries(variants).map(([key, { name, cond, schema, samples }]) => {
        const properties = schema?.properties ?? {};
        const entries = processEntries(format, properties, samples, handler_of(cond));
        return [key, { name, cond, entries }];
      }),
    ),
    fields: {
      ...(own_fields.length ? Object.fromEntries(own_fields) : DEFAULT_FIELDS),
      ...(wrap_error && ERROR_FIELDS),
      ...(get_headers && JSONSchemaToFields(headers, { hidden: true }, 'header')),
    },
  };
}

export function processEntries(
  format: StreamFormat,
  properties: Properties,
  samples: AuthorValue[],
  handler?: StreamHandlerDef,
): StreamEntry[] {
  if (format === StreamFormat.Plain) return [];
  const keys = Object.keys(properties);
  const is_event = format === StreamFormat.Events;
  // An event's data are told by their parts, where they have some.
  const is_parsed = is_event && keys.some((key) => key.startsWith('parsed'));
  const name_of = (key: string, path: Path) => {
    if (is_event && !is_parsed) return key;
    const display = getFlattenedPathDisplay(path);
    return is_event ? display.replace(/^parsed/, 'data') : display;
  };
  return keys
    .filter((key) => !is_parsed || key !== 'data')
    .map((key) => {
      const path = getFlattenedPathArr(key);
      const type = properties[key]?.type;
      const chosen = handler?.ops.find((operation) => equal(operation.path, path));
      return {
        name: name_of(key, path),
        summary: getSampleSummary(samples, path, type),
        ...(chosen && { opDef: { type: chosen.type, field: chosen.field } }),
        path,
        type,
      };
    });
}

/** What is stored with the call. */
export function buildStreamProcessorDef(
  { variants, fields }: EditStreamDataStore,
  tried: StreamInitialization,
): StreamProcessorDef {
  const handlers = Object.entries(variants)
    .filter(([key]) => own(tried.variants, key))
    .map(([, { cond, entries }]) => ({
      cond,
      ops: entries.flatMap(({ opDef, path }) =>
        opDef ? [{ type: opDef.type, field: opDef.field, path }] : [],
      ),
    }));
  return {
    format: tried.format,
    fields: Object.fromEntries(
      Object.entries(fields).map(([name, { caption, ret_ktype }]) => [
        name,
        { caption, ret_ktype },
      ]),
    ),
    handlers: handlers.filter(({ ops }) => ops.length),
    rawSample: getRawSample(tried),
  };
}

/** The reply, as short as it can be to show all that came. */
export const getRawSample = ({ format, variants }: StreamInitialization): string =>
  Object.values(variants)
    .flatMap(({ schema, samples }) => {
      if (!samples.length) return '';
      const shown = schema ? getMinimalSampleSet(samples) : samples.slice(0, 1);
      return shown.map((sample) => serialize(format, sample));
    })
    .join('');

/** A row for a field that the author is about to name. */
export const getNewStreamFieldEntry = (): { id: string; data: StreamFieldDef } => ({
  id: LUID(),
  data: { caption: '', ret_ktype: DEFAULT_STREAM_FIELD_KTYPE },
});

export function JSONSchemaToFields(
  schema: Schema | undefined,
  attributes: Partial<StreamFieldDef> = {},
  prefix = '',
): Fields {
  if (schema?.type !== 'object') return {};
  return Object.fromEntries(
    Object.keys(schema.properties ?? {}).map((name) => [
      prefix ? `_${prefix}_${name}` : name,
      { caption: prefix ? `${prefix}: ${name}` : name, ...attributes, ret_ktype: 'text' },
    ]),
  );
}
