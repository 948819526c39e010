/*
 * Wraps one option of a set and reads its stored fields on demand. The format handed to the
 * constructor decides which stored text becomes the option's id, and `attr` turns records keyed by
 * position back into arrays before giving an attribute out.
 */
import { OPTION_VALUE_FORMATS } from '@/constants/lang';
import type { AuthorValue, JSONNode } from '@/lang/contracts/values';
import { holder } from '@/lang/holder';
import { visible_entries } from '@/lang/json/json_keys';
import { AppNode, create } from '@/lang/nodes';
import type { OptionSet } from './OptionSet';

/** One option of a set. */
export class OptionValue extends AppNode {
  static override lang_constructor = 'OptionValue';

  private readonly format: string;

  constructor(json: JSONNode, format: string) {
    super(json);
    this.format = format;
  }

  deleted(): boolean {
    return !!this.json.child('deleted').get();
  }
  /** What stored data calls the option. */
  name(): string {
    const key = this.json.name();
    if (this.format === OPTION_VALUE_FORMATS.name_is_key) return key;
    // A missing or empty `db_value` falls back to the key, so an option without one still has an
    // id.
    return this.json.text('db_value') || key;
  }
  override id(): string {
    return this.name();
  }
  display(): string | null {
    return this.json.text('display');
  }
  sort_factor(): number | null {
    const stored = this.json.child('sort_factor').get();
    return typeof stored === 'number' ? stored : null;
  }
  parent(): OptionSet {
    return create('OptionSet', holder(this.json));
  }
  attr(name: string): AuthorValue {
    return decode_list(this.json.child(name).raw());
  }
}

/** Lists are stored as records keyed by position. */
function decode_list(stored: AuthorValue): AuthorValue {
  if (!stored || typeof stored !== 'object') return stored;
  const entries = visible_entries(stored);
  // One key that is not all digits leaves the record as it is: {"0": "a", "x": "b"} comes back
  // unchanged. An empty record passes and becomes an empty list.
  if (!entries.every(([key]) => /^\d+$/.test(key))) return stored;
  const list: AuthorValue[] = [];
  // The key sets the index, not the order of the entries: keys "2" and "0" give a list of length 3
  // with a hole at 1.
  for (const [position, value] of entries) list[Number.parseInt(position, 10)] = value;
  return list;
}
