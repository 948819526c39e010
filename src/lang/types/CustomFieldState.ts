/*
 * Reads a typed slot from its place in the definition. The stored type id decides whether the slot
 * exists and whether it may carry a default.
 */
import type { AuthorValue } from '@/lang/contracts/values';
import { is_list, is_option_set, list_element_type } from '@/lang/ktype_ids';
import { AppNode } from '@/lang/nodes';

const types_with_default = new Set([
  'text',
  'number',
  'date',
  'boolean',
  'file',
  'image',
  'geographic_address',
]);

/** A typed slot: a field of a data type, an attribute of an option set, a state of an element. */
export abstract class CustomFieldState extends AppNode {
  static override lang_constructor = 'CustomFieldState';

  name(): string {
    return this.json.name();
  }
  deleted(): boolean {
    return !!this.json.child('deleted').get();
  }

  display(): string | null {
    return this.json.text('display');
  }
  ktype(): string | null {
    return this.json.text('value');
  }
  /** As stored. */
  default_val(): AuthorValue {
    // A default left in storage for a type that cannot have one is hidden, and an absent one also
    // reads as null, so callers test for a single value.
    return this.can_have_default() ? (this.json.child('default_val').raw() ?? null) : null;
  }
  can_have_default(): boolean {
    // Lists are turned away before the type is looked up, so a list of options has no default
    // though a single option may.
    if (!this.name() || this.is_list()) return false;
    return types_with_default.has(this.ktype() ?? '') || is_option_set(this.ktype());
  }
  is_list(): boolean {
    return is_list(this.ktype());
  }
  list_element_type(): string {
    return list_element_type(this.ktype() ?? '');
  }
  override exists(): boolean {
    // A slot with a display name but no stored type does not exist.
    return this.ktype() !== null;
  }
  override id(): string {
    return this.name();
  }
}
