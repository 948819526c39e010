import type { ApiCallDefinition, ApiParameter } from '@/lang/contracts/api_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { warn } from '@/logger';
import { is_blank, is_empty, own } from '@/u/shared/k_object';
import { name_of, type ParameterGroup } from './parameters';

/** Supplies what neither the expression nor the definition gives. */
export type MissingValue = (asked: {
  param_id: string;
  type: ParameterGroup;
  miss_ok: boolean;
}) => AuthorValue;

export type ValueOf = (group: ParameterGroup, id: string, entry: ApiParameter) => AuthorValue;

/** As a text stands in a body of JSON, whose template supplies the quotes. */
export const in_json = (text: string): string => text.replace(/\r\n|\r|\n/g, '\\n');

/** Gives what finds the value of a call's entry: the given one, or that of the definition. */
export function parameter_values(
  call: ApiCallDefinition,
  values: Readonly<Record<string, AuthorValue>>,
  missing_value_fn: MissingValue = () => undefined,
): ValueOf {
  return (type, param_id, entry) => {
    const { value: standard, optional, allow_blank } = entry;
    const given = own(values, name_of(type, entry));
    if (optional) {
      if (!is_empty(values)) return given;
      warn('inconsistent blank api optional param autofilled', {
        param_id,
        type,
        call: call.name,
      });
    }
    if (allow_blank && !call.initialize_mode) {
      return given ?? missing_value_fn({ param_id, type, miss_ok: true });
    }
    // An emptied parameter has its standard value again.
    if (!is_blank(given)) return given;
    if (!is_blank(standard)) return standard;
    return given ?? missing_value_fn({ param_id, type, miss_ok: false });
  };
}
