/*
 * Supplies the fields that a streamed call has before its author adds any: one required text
 * stream, and hidden ones for errors and headers on request. getPlainStreamDef puts them into a
 * complete definition for a reply that is read as one text.
 */
import {
  INITIAL_TEXT_STREAM_FIELD_KEY,
  StreamFormat,
  TEXT_STREAM_KTYPE,
} from '@/constants/streams';
import type { StreamFieldDef, StreamProcessorDef } from '@/lang/contracts/stream';
import { to_object } from '@/u/shared/k_object';

/**
 * These field objects are spread into definitions by reference, so changing one would change it
 * everywhere.
 */
export const DEFAULT_FIELDS: Record<string, StreamFieldDef> = {
  [INITIAL_TEXT_STREAM_FIELD_KEY]: {
    caption: 'text stream',
    ret_ktype: TEXT_STREAM_KTYPE,
    required: true,
  },
};

/** Of calls that give a refusal as data. */
export const ERROR_FIELDS: Record<string, StreamFieldDef> = {
  _error_status_code: { caption: 'error: status_code', ret_ktype: 'number', hidden: true },
  _error_status_message: { caption: 'error: status_message', ret_ktype: 'text', hidden: true },
  _error_body: { caption: 'error: body', ret_ktype: 'text', hidden: true },
  _returned_an_error: { caption: 'returned_an_error', ret_ktype: 'sys.bool', hidden: true },
};

/** For a call whose definition doesn't say how to read its stream: all of it is one text. */
export function getPlainStreamDef(
  { wrap_error = false, get_headers = false } = {},
  sample_headers: Readonly<Record<string, unknown>> = {},
): StreamProcessorDef {
  // A header x-id becomes the field _header_x-id. The prefix keeps headers apart from the other
  // fields, and the editor drops stored names with a leading underscore before it adds such fields
  // anew.
  const headers = to_object<StreamFieldDef>(
    Object.keys(get_headers ? sample_headers : {}).map((name) => [
      `_header_${name}`,
      { caption: `header: ${name}`, ret_ktype: 'text', hidden: true },
    ]),
  );
  // No handlers are needed, since StreamProcessor pushes each plain piece to the initial text
  // field.
  return {
    format: StreamFormat.Plain,
    fields: { ...DEFAULT_FIELDS, ...(wrap_error && ERROR_FIELDS), ...headers },
    handlers: [],
    rawSample: '',
  };
}
