/*
 * Translates between the type names of JSON schemas, the ids of field types and the names shown
 * for them, and decides which field can take which value. Nearly all of it reads
 * STREAM_FIELD_KTYPE_MAP; what an operation may change comes from STREAM_OPERATIONS.
 */
import { STREAM_FIELD_KTYPE_MAP } from '@/constants/streams';
import type { StreamFieldDef, StreamOperationDef } from '@/lang/contracts/stream';
import { own } from '@/u/shared/k_object';
import { STREAM_OPERATIONS } from './stream_operations';

/* Which fields of a streamed result can take which parts of a sample. */

/** As JSON schemas name the type of a value. */
export type SchemaType = string | readonly string[] | null | undefined;

const TEXT = 'text';
/**
 * Lookups take the first match, so the order of the map decides where two types share a jsType or
 * display.
 */
const types = Object.entries(STREAM_FIELD_KTYPE_MAP);
/**
 * Schemas tell integers from other numbers, while the field types know only number.
 */
const as_number = (type: string) => (type === 'integer' ? 'number' : type);

export const schemaTypeToStreamKtype = (type: string): string =>
  types.find(([, { jsType }]) => jsType === as_number(type))?.[0] ?? TEXT;
export const displayToStreamKtype = (display: string): string =>
  types.find(([, type]) => type.display === display)?.[0] ?? TEXT;
export const streamKtypeToDisplay = (ktype_id: string): string | undefined =>
  own(STREAM_FIELD_KTYPE_MAP, ktype_id)?.display;
export const getStreamKtypeDisplays = (): string[] => types.map(([, { display }]) => display);

/**
 * The signals for start and end of a stream list no types, so the answer for them is false
 * whatever the field.
 */
export const isKtypeAllowedForOp = (
  operation: StreamOperationDef['type'],
  ktype_id: string,
): boolean => STREAM_OPERATIONS[operation].allowedKtypes.includes(ktype_id);

/**
 * One fitting type in a list is enough: ['null', 'integer'] fits number. Only the schema's side is
 * converted, so accepted must say number, not integer.
 */
export function isPossibleType(accepted: string, type: SchemaType): boolean {
  if (!type) return false;
  return [type].flat().some((one) => as_number(one) === accepted);
}
export const matchSchemaTypes = (accepted: readonly string[], type: SchemaType): boolean =>
  accepted.some((one) => isPossibleType(one, type));
/**
 * An unknown id accepts nothing.
 */
export const matchKtypeToSchemaType = (ktype_id: string, type: SchemaType): boolean =>
  matchSchemaTypes(own(STREAM_FIELD_KTYPE_MAP, ktype_id)?.acceptedTypes ?? [], type);

/**
 * Gives the captions, not the keys, though the one left out is named by its key.
 */
export const getFieldNamesExcept = (
  name: string,
  fields: Record<string, StreamFieldDef>,
): string[] =>
  Object.entries(fields)
    .filter(([key]) => key !== name)
    .map(([, { caption }]) => caption);

/**
 * Names in use are compared exactly, so case counts.
 */
export const isValidFieldName = (name: string, in_use: readonly string[]): boolean =>
  /^[\w -]+$/.test(name) && !!name.trim() && !in_use.includes(name);
