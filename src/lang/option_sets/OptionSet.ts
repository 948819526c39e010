import { LIST_OPERATOR_NAMES, OPTION_VALUE_FORMATS } from '@/constants/lang';
import type { JSONNode, StoredJSON } from '@/lang/contracts/values';
import { visible_entries } from '@/lang/json/json_keys';
import { expand } from '@/lang/json/shrinks';
import { option_set_type } from '@/lang/ktype_ids';
import { AppNode, create } from '@/lang/nodes';
import { ALL_OPTIONS } from './all_options';
import type { OptionAttribute } from './OptionAttribute';
import type { OptionValue } from './OptionValue';

/** A fixed choice that the author defined. */
export class OptionSet extends AppNode {
  static override lang_constructor = 'OptionSet';

  name(): string {
    return this.json.name();
  }
  override id(): string {
    return this.name();
  }
  to_ktype(): string {
    return option_set_type(this.name());
  }
  deleted(): boolean {
    return !!this.json.child('deleted').get();
  }
  display(): string | null {
    return this.json.text('display');
  }

  attributes(): OptionAttribute[] {
    return this.json
      .child('attributes')
      .children()
      .map((json) => create('OptionAttribute', json));
  }
  attribute(name: string): OptionAttribute {
    return create('OptionAttribute', this.json.child('attributes').child(name));
  }

  /** In stored order, deleted ones included. */
  values(): OptionValue[] {
    return this.json
      .child('values')
      .children()
      .map((json) => this.make_value(json));
  }
  /** The option that stored data calls `id`; it does not exist when the set lacks it. */
  value(id: string): OptionValue {
    const key = this.get_id_to_name_mapping().get(id) ?? 'null';
    return this.make_value(this.json.child('values').child(key));
  }
  /** From each option's id to its key in the definition. */
  get_id_to_name_mapping(): ReadonlyMap<string, string> {
    return this.json.smart_cache('OptionSetValueMapping', map_ids);
  }

  /** Attribute names that authors may not use. */
  reserved_attributes(): string[] {
    return [
      '_id',
      '_rev',
      'type',
      'display',
      'deleted',
      'sort_factor',
      'db_value',
      ...Object.values(LIST_OPERATOR_NAMES),
    ];
  }
  /** Option ids that authors may not use. */
  reserved_values(): string[] {
    return ['_id', '_rev', 'type', ALL_OPTIONS, 'null', 'undefined'];
  }

  private make_value(json: JSONNode): OptionValue {
    const { name_is_key, name_is_db_value_with_fallback } = OPTION_VALUE_FORMATS;
    const format = names_by_key(this.json) ? name_is_key : name_is_db_value_with_fallback;
    return create('OptionValue', json, format);
  }
}

/** In older sets "db_value" is an attribute of the author's, which says nothing about the id. */
const names_by_key = (json: JSONNode): boolean =>
  json.child('attributes').child('db_value').exists();

function map_ids(json: JSONNode): Map<string, string> {
  const by_key = names_by_key(json);
  const stored: Record<string, StoredJSON> = json.child('values')._raw() ?? {};
  return new Map(
    visible_entries(stored).map(([stored_key, option]) => {
      const key = expand(stored_key);
      return [(!by_key && option?.db_value) || key, key];
    }),
  );
}
