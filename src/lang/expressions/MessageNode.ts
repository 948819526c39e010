import type { FieldNames, FieldRecord } from '@/lang/contracts/fields';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue, JSONNode, StoredJSON } from '@/lang/contracts/values';
import { kestro_null } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import { type AppNode, new_expression } from '@/lang/nodes';
import { UnexpectedError } from '@/u/shared/errors';
import type { Expression } from './Expression';
import { LiveExpression, type PropertyFetcher } from './LiveExpression';

/** What the node asks of an operator. */
interface Operator {
  ret_ktype(raw?: StoredJSON): KtypeObject;
  /**
   * Null means that the operator takes no argument.
   */
  arg_ktype(): KtypeObject | null;
  spot_data(): string | null | undefined;
  field_names(): Record<string, FieldRecord> | undefined;
  description(node?: AuthorValue, options?: AuthorValue): string;
  is_client_state?(fetcher: PropertyFetcher): boolean;
  NOT_FOUND?: true;
}

/** An operator applied to the value of the link that holds this one as its next. */
export class MessageNode extends LiveExpression {
  static override lang_constructor = 'MessageNode';

  readonly _name: string;
  /** The type of the value that the operator is applied to. */
  readonly _parent_value: KtypeObject;
  readonly _message: Operator;

  constructor(json: JSONNode, owner: AppNode) {
    super(json, owner);
    this._name = json.text('name') ?? '';
    // Needs json and owner, which super has set. If the prior link is an operator too, its type
    // rests in turn on the link before it. A prior without a type of its own counts as null.
    this._parent_value = this.prior().get_ktype?.() ?? ktypes.get(kestro_null);
    const message = this._parent_value.get_message(this._name);
    this._message = message.is_not_found() ? not_found(this._name) : message;
  }

  name(): string {
    return this._name;
  }
  prior(): Expression {
    // The cast relies on this node being stored inside another one.
    return new_expression(this.json.parent() as JSONNode, this.owner);
  }
  message(): Operator {
    return this._message;
  }
  override get_ktype(): KtypeObject {
    // The operator gets the stored node, so its result type can depend on what is stored there.
    return this._message.ret_ktype(this.json._raw());
  }
  override has_args(): boolean {
    // While this is false, the inherited type check and tree display pass over a stored argument.
    return this.get_arg_ktype() !== null;
  }
  override args(): Expression {
    return new_expression(this.json.child('args'), this.owner);
  }
  override get_arg_ktype(): KtypeObject | null {
    return this._message.arg_ktype();
  }
  override is_client_state(): boolean {
    return !!this._message.is_client_state?.(this.get_static_property_fetcher());
  }
  override get_spot(): string {
    return this._message.spot_data() ?? super.get_spot();
  }
  override field_names(): FieldNames {
    const names = this._message.field_names();
    // An empty record is accepted; only a missing one is an error.
    if (names) return names;
    const type = this._parent_value.display();
    throw new UnexpectedError(`message ${this._name} on  ${type} is missing field_names`);
  }
  override display(): string {
    return this._message.description(this);
  }
  override is_equal_to(other: AppNode): boolean {
    return (
      super.is_equal_to(other) &&
      other instanceof MessageNode &&
      other._name === this._name &&
      other._parent_value.id() === this._parent_value.id() &&
      other.get_ktype().id() === this.get_ktype().id()
    );
  }
}

/** Stands for an operator that the type of the value does not have. */
function not_found(name: string): Operator & Record<string, unknown> {
  return {
    NOT_FOUND: true,
    fn() {},
    // A following operator is then looked up on the null type.
    ret_ktype: () => ktypes.get(kestro_null),
    // Makes has_args false, so an argument stored with the unknown operator is not checked.
    arg_ktype: () => null,
    spot_data: () => undefined,
    properties_for_new() {},
    // Not undefined, which would make the node's field_names throw.
    field_names: () => ({}),
    _fields() {},
    M: () => ({}),
    description: () => `[Not found: ${name}]`,
  };
}
