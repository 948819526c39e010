import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue, JSONNode } from '@/lang/contracts/values';
import { expression_find_expressions } from '@/lang/expression_utils';
import { kestro_null } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import {
  type AppNode,
  type EnhancedArray,
  filter_array,
  from_raw_array,
  HasProperties,
  make_filter,
  type NodeFilter,
  new_expression,
  to_raw,
} from '@/lang/nodes';
import { or_throw } from '@/lib';
import * as logger from '@/logger';
import { UnexpectedError } from '@/u/shared/errors';
import { find_control } from './find_control';

/** Told of an argument that does not fit its operator. */
export type Report = (message: string, node: Expression) => void;

/** One stored expression as the app's author configured it; evaluation reads the stored form itself. */
export abstract class Expression extends HasProperties {
  static override lang_constructor = 'Expression';

  /** The element, style, state, workflow item and so on that holds the whole expression. */
  readonly owner: AppNode;

  constructor(json: JSONNode, owner: AppNode) {
    super(json);
    if (!owner) throw new UnexpectedError('expression created without owner');
    this.owner = owner;
    this._property_owner = owner;
  }

  abstract display(): string;
  abstract is_static(): boolean;
  abstract get_static(): AuthorValue;
  /** The type of the node's own value; absent where it has none. */
  get_ktype?(): KtypeObject;

  is_client_state(): boolean {
    return false;
  }
  make_new(json: JSONNode, owner: AppNode): Expression {
    return new_expression(json, owner);
  }
  has_next(): boolean {
    return false;
  }
  has_args(): boolean {
    return false;
  }
  is_empty(): boolean {
    return false;
  }
  is_literal(): boolean {
    return false;
  }
  /** Where the node sits in the editor's composer. */
  get_spot(): string {
    return 'DynamicAtom';
  }
  get_literal(): AuthorValue {
    return null;
  }
  /** The type of the value once the whole chain that begins here is applied. */
  get_eval_value(_report?: Report): KtypeObject {
    return ktypes.get(kestro_null);
  }
  /** The key under which the expression is stored. */
  node_name(): string {
    return this.json.name();
  }
  get_tree_display(_empty_dynamic_parts?: boolean): AuthorValue {
    return this.display();
  }
  display_simple(): string {
    return this.display();
  }
  is_static_component(): boolean {
    return false;
  }
  element_id(): AuthorValue {
    return this.get_static_property('element_id');
  }
  override get_changelog_type(): string | null {
    return this.owner.get_changelog_type();
  }
  context_element(): AuthorValue {
    return (this.owner as AuthorValue).context_element();
  }
  override serialize_args(): unknown[] {
    return [this.json, this.owner];
  }

  pretty_print(prefix = ''): string {
    try {
      return prefix + this.get_tree_display();
    } catch (error) {
      return `${prefix}Error trying to pretty_print ${this.constructor.name}:\n${(error as Error).stack}`;
    }
  }

  find_expressions(filter?: NodeFilter): EnhancedArray<Expression> {
    const found = expression_find_expressions(to_raw(this), make_filter(filter));
    return from_raw_array(this.json, new_expression, found);
  }

  /** For the editor: shows the control with which the author sets the expression. */
  find_expression_control(
    callback: (control?: HTMLElement) => void,
    scope?: ParentNode,
    final?: boolean,
  ): Promise<void> {
    const name = this.path().split('.').at(-1) as string;
    return find_control(name, callback, scope, final);
  }

  /** The expression that this one is a part of; null once the owner is reached. */
  parent_expression(): Expression | null {
    const parent = this.json.parent();
    if (!parent || !this.owner.path()) return null;
    if (parent.is_equal_to(this.owner.json) || this.owner.type() === 'FakeMultiElement') {
      return null;
    }
    return new_expression(parent, this.owner);
  }

  /** From the nearest outwards. */
  parent_expressions(filter?: NodeFilter): EnhancedArray<Expression> {
    const parents: Expression[] = [];
    for (let node = this.parent_expression(); node; node = node.parent_expression()) {
      parents.push(node);
    }
    return filter_array(filter, parents);
  }

  /** The first answer other than false that `test` gives for this node or one that contains it. */
  safe_search_upwards<T>(test: (node: Expression) => T | false): T | false {
    const origin = { original_node_path: this.path(), original_node_id: this.id() };
    let node: Expression | null = this;
    let parent_path: string | undefined;
    while (node) {
      if (typeof node.json.id !== 'function') {
        logger.warn('Missing ID function', {
          ...origin,
          ...(parent_path !== undefined && { parent_path }),
          search_node_json_type: (node.json as object).constructor.name,
          search_node_id: node.id(),
        });
      }
      if (is_identified(node.id())) return false;
      const answer = test(node);
      if (answer !== false) return answer;
      parent_path = node.path();
      if (!parent_path.includes('.')) {
        logger.info('Blocked reading the full app', { parent_path, ...origin });
        return false;
      }
      node = node.parent_expression();
    }
    return false;
  }
}

/** Whether the id is that of an element, workflow item or the like, and so outside any expression. */
function is_identified(id: unknown): boolean {
  if (id == null) return false;
  return typeof id !== 'string' || or_throw().app().by_id(id) !== null;
}
