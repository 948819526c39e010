import { isDeepStrictEqual } from 'node:util';
import { merged_steps, STEPS } from '../../../src/lang/editor_json/workflow_steps.ts';
import { is_plain_record } from '../../../src/u/shared/k_object/kinds.ts';
import { type Stored, value_at } from './editor_places.ts';

const PROPERTIES = '%p';
const TYPE = '%x';

/** Its parts mean something only together. */
const is_expression = (value: object) => TYPE in value && !('id' in value);

/**
 * What authors have made of a definition, made of the one that takes its place. Where both have changed the same,
 * the authors' edit stays: its place is in the editor, where they see it, and nobody else has it yet.
 */
export function with_edits(before: Stored, edited: Stored, now: Stored, key = ''): Stored {
  if (isDeepStrictEqual(before, edited)) return now;
  if (isDeepStrictEqual(before, now)) return edited;
  if (key === STEPS) return merged_steps(before, edited, now);
  if (!is_plain_record(edited) || !is_plain_record(now) || is_expression(now)) return edited;
  const members = [...new Set([...Object.keys(now), ...Object.keys(edited)])].map((name) => {
    const [old, own, other] = [before, edited, now].map((value) => value_at(value, [name]));
    const is_untouched = isDeepStrictEqual(old, own);
    const is_whole = key === PROPERTIES && !is_untouched;
    return [name, is_whole ? own : with_edits(old, own, other, name)] as const;
  });
  return Object.fromEntries(members.filter(([, value]) => value !== null));
}
