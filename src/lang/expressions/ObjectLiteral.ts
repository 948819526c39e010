/*
 * Members sit directly in the stored record, so the property methods are redirected to entries and
 * entry, and each member is built with the same owner as the whole. Static checks and values skip
 * those nodes and work on the raw record. Field descriptions exist only after set_field_data has
 * been called.
 */
import type { FieldNames, FieldRecord } from '@/lang/contracts/fields';
import type { AuthorValue } from '@/lang/contracts/values';
import { type EnhancedArray, enhance_array, new_expression } from '@/lang/nodes';
import { cache_methods, run_cache } from '@/u/shared/cached';
import { Expression } from './Expression';
import { get_static_object_literal, is_static } from './static_values';

type NamedField = FieldRecord & { name: string };

/** A stored record whose every member is an expression. */
export class ObjectLiteral extends Expression {
  static override lang_constructor = 'ObjectLiteral';

  /** Set where an editor panel describes the members. */
  _fields?: () => NamedField[];

  entries(): EnhancedArray<Expression> {
    return enhance_array(this.json.children().map((child) => new_expression(child, this.owner)));
  }
  entry(name: string): Expression {
    return new_expression(this.json.child(name), this.owner);
  }
  override properties(): EnhancedArray<Expression> {
    return this.entries();
  }
  override property(name: string): Expression {
    return this.entry(name);
  }
  override get_static_property(name: string): AuthorValue {
    return this.entry(name).get_static();
  }
  get_styleable_static_property(name: string): AuthorValue {
    return this.get_static_property(name);
  }
  override type(): string {
    return 'ObjectLiteral';
  }
  override id(): string | null {
    const id = this.json._raw_child('id');
    // A member called id may itself be an expression. Returning that record would make
    // safe_search_upwards take this node for an identified one and stop; null lets it go on.
    return typeof id === 'string' ? id : null;
  }
  next(): Expression | undefined {
    const next = this.entry('next');
    // Unlike a chain link's next, an absent one is undefined and not an Empty.
    return next.exists() ? next : undefined;
  }
  override is_static(): boolean {
    return is_static(this.json._raw());
  }
  override get_static(): Record<string, AuthorValue> {
    return get_static_object_literal(this.json._raw());
  }
  /** What the editor's issue checker looks at next. */
  check_for_errors(): { children: EnhancedArray<Expression> } {
    return { children: this.entries() };
  }
  _process<T>(fn: (entry: Expression) => T): Record<string, T> {
    return Object.fromEntries(this.entries().map((entry) => [entry.node_name(), fn(entry)]));
  }
  set_field_data(fields: () => NamedField[]): void {
    this._fields = fields;
  }
  override field_names(): FieldNames {
    // Without field data the result is an empty record; of two fields with one name the later
    // wins.
    return Object.fromEntries((this._fields?.() ?? []).map((field) => [field.name, field]));
  }
  override display(): string {
    return this.pretty_print(' ');
  }
  /**
   * Must not fall back on the inherited version, which goes through get_tree_display and display
   * and would come back here without end. With no prefix, a member age holding 60 gives the line "
   * age    60".
   */
  override pretty_print(prefix = ''): string {
    const lines = this.entries().map(
      (entry) => `${prefix}  ${entry.node_name()}${entry.pretty_print(`${prefix}    `)}`,
    );
    return [`${prefix}ObjectLiteral:`, ...lines].join('\n');
  }

  static {
    // Only the list is cached; entry asks for its expression at each call.
    cache_methods(ObjectLiteral, run_cache, ['entries']);
  }
}
