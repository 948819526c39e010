import { TEXT_STREAM_KTYPE } from '@/constants/streams';
import type { StreamOperationDef } from '@/lang/contracts/stream';

/* What an author can have done with a part of a streamed reply. */

interface Operation {
  display: string;
  /** Once a field is chosen. */
  getDesc(field: string): string;
  /** The data types of the fields that it can change. */
  allowedKtypes: readonly string[];
}

const operation = (
  display: string,
  start: string,
  allowedKtypes: readonly string[] = [],
): Operation => ({ display, getDesc: (field) => `${start} ${field}`, allowedKtypes });

export const STREAM_OPERATIONS: Record<StreamOperationDef['type'], Operation> = {
  push: operation('Push to text stream', 'Push to', [TEXT_STREAM_KTYPE]),
  assign: operation('Assign to field', 'Assign to', ['text', 'number', 'sys.bool']),
  accumulate: operation('Add to field', 'Add to', ['number']),
  stream_start: operation('Signal start of stream', 'Signal start of'),
  stream_end: operation('Signal end of stream', 'Signal end of'),
};

export const DEFAULT_STREAM_FIELD_KTYPE = 'text';
export const EMPTY_OP_DROPDOWN_VALUE = 'Select operation';
export const NO_OPS_AVAILABLE_VALUE = 'No compatible operations found';
export const EMPTY_TOKEN = '[Empty]';
export const EMPTY_ARR_TOKEN = '[Empty Array]';
export const EMPTY_OBJ_TOKEN = '[Empty Object]';
export const EDIT_STREAM_DATA_CLASS = 'edit-stream-data';
