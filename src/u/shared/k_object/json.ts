import type { AuthorValue } from '@/lang/contracts/values';
import { UnexpectedError } from '@/u/shared/errors';
import { inspect } from '@/u/shared/inspect';
import { has_unique_string, is_record } from './kinds';

/** The value of a JSON text. A text that is none comes back as it is when that is asked for. */
export function json_parse(text: string, return_text_on_failure = false): AuthorValue {
  try {
    return JSON.parse(text);
  } catch (failure) {
    if (return_text_on_failure) return text;
    throw new UnexpectedError(`json_parse failure: ${(failure as Error).message}`, {
      string: text,
    });
  }
}

export function json_stringify(
  value: unknown,
  indentation?: number | string | null,
  inspect_on_failure = false,
): string {
  try {
    return JSON.stringify(value, null, indentation ?? undefined);
  } catch (failure) {
    if (inspect_on_failure) return inspect(value);
    const reason = (failure as Error | null)?.message ?? String(failure);
    const name = (value as object | null)?.constructor?.name;
    const fields = is_record(value) ? Object.keys(value).join(', ') : '';
    throw new UnexpectedError(`${reason}.  Data was ${name}, with fields: ${fields}`);
  }
}

export function is_json(value: unknown): boolean {
  try {
    return JSON.stringify(value) !== undefined;
  } catch {
    return false;
  }
}

/** A copy made through the JSON text: dates become texts, absent members disappear. */
export function json_deep_copy<T>(value: T): T {
  return is_record(value) ? JSON.parse(JSON.stringify(value)) : value;
}

/** A copy in which every object met a second time, by a cycle or not, is null. */
export function remove_circular_references(value: unknown): AuthorValue {
  const met = new WeakSet();
  try {
    const text = JSON.stringify(value, (_, member) => {
      if (!is_record(member)) return member;
      if (met.has(member)) return null;
      met.add(member);
      return member;
    });
    return JSON.parse(text);
  } catch {
    return 'failed to remove circular references';
  }
}

/** One text for several values, to be used as a key. */
export function smush(...values: unknown[]): string {
  return JSON.stringify(values.map(smushable));
}

function smushable(value: unknown): unknown {
  if (value == null || typeof value === 'string' || typeof value === 'number') return value;
  if (Array.isArray(value)) return smush(...value);
  if (value instanceof Date) return value;
  const unique = has_unique_string(value) && value.toUniqueString();
  if (!unique) throw new UnexpectedError(`bad smush: ${value}`);
  return unique;
}
