import { GROUP_ITEM_IDENTIFIER } from '@/constants/elements';
import { CONTAINER_PROPERTIES } from '@/constants/layouts';
import type { ElementInstance } from '@/core/element_instance';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { AuthorValue, JSONNode } from '@/lang/contracts/values';
import { Element } from '@/lang/elements/Element';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { RuntimeJSON } from '@/lang/json';
import type { EnhancedArray } from '@/lang/nodes';
import { get_or_make } from '@/u/shared/get_or_make';
import { registered_elements } from '../core_elements_utilities/element_registry';

/** How a repeating element repeats: an item of a list, a row of a table, or its own content. */
type RepeatingLayout = 'List' | 'Table' | 'RepeatingGroup';
type Repeating = ElementInstance & { repeating_layout_type?: RepeatingLayout };

/** What the repeated element answers for its cells, by how it repeats. */
const answered_by_repeated: [layouts: RepeatingLayout[], names: string[]][] = [
  [
    ['List', 'Table'],
    [
      'get_property_applications',
      '_fields',
      'field_names',
      'default_value',
      'known_defaults',
      'get_ktype_id',
      'can_fit_width',
      'can_fit_height',
    ],
  ],
  [
    ['List'],
    [
      'only_fixed_or_fit_height',
      'only_fixed_or_fit_width',
      'only_fixed_or_fill_height',
      'only_fixed_or_fill_width',
      'no_height',
      'no_width',
      'no_border',
      'can_be_variable_width',
      'get_related_workflows',
    ],
  ],
];

/**
 * One cell of a list. It stands for no stored element: whatever is asked about it, the element that
 * it repeats answers, so that a cell costs little more than its number and its instance.
 */
export class GroupItem extends Element {
  readonly repeating_instance: ElementInstance;
  readonly height: number;
  /** Among the cells, from 0. It moves with its item. */
  num: number;
  readonly data_instance: ElementInstance;
  readonly repeating_layout: RepeatingLayout;
  /** The cell's own. */
  instance: ElementInstance | undefined = undefined;
  /** The item that the cell shows. */
  shown: AuthorValue = null;
  private known_id: string | undefined = undefined;
  private known_key: string | undefined = undefined;

  constructor(
    repeating_instance: Repeating,
    height: number,
    num: number,
    data_instance?: ElementInstance | null,
  ) {
    const layout = repeating_instance.repeating_layout_type ?? 'List';
    const { json } = repeating_instance.element;
    super(layout === 'RepeatingGroup' ? without_value(json) : json, false, { _type: 'GroupItem' });
    this.repeating_instance = repeating_instance;
    this.height = height;
    this.num = num;
    this.data_instance = data_instance ?? repeating_instance;
    this.repeating_layout = layout;
  }

  private get repeated(): GenericElement {
    return this.repeating_instance.element;
  }
  override get stored_node(): GenericElement {
    return this.repeating_layout === 'List' ? this.repeated : this;
  }
  override E_object(): ElementDefinition {
    return registered_elements.GroupItem as ElementDefinition;
  }
  override exists(): boolean {
    return true;
  }

  /** Names the item once the cell has it. */
  override id(): string {
    return this.known_id ?? `${this.repeated.id()}${GROUP_ITEM_IDENTIFIER}null`;
  }
  fetch_group_item_id(): string {
    const item = this.instance?.state('group_data');
    return `${this.repeated.id()}${GROUP_ITEM_IDENTIFIER}${item?._id?.()}_${this.num}`;
  }
  /** To be called when the item has changed. */
  update_id(is_ready: boolean): void {
    this.known_id = is_ready ? this.fetch_group_item_id() : undefined;
  }
  /** A list that is scrolled asks for it again and again. */
  override ssr_key(): string {
    this.known_key ??= `${this.repeated.id()}-cell`;
    return this.known_key;
  }

  override parent(): GenericElement {
    return this.repeated;
  }
  override root() {
    return this.repeated.root();
  }
  override elements(): EnhancedArray<GenericElement> {
    return this.repeated.elements();
  }
  /** All cells of a list are drawn by one. */
  override solid_component(): AuthorValue {
    return get_or_make(components, this.repeated, () => super.solid_component());
  }
  override get_height(): number {
    return this.repeating_layout === 'List' ? this.repeated.get_height() : this.height;
  }
  override get_responsive_data(): AuthorValue {
    return this.repeated.get_responsive_data();
  }
  override container_layout(): string | null {
    return this.repeated.container_layout();
  }
  override get_static_property(name: string, flag?: boolean): AuthorValue {
    if (CONTAINER_PROPERTIES.includes(name)) {
      return this.repeating_instance.get_static_property(name);
    }
    return this.repeating_layout === 'List'
      ? this.repeated.get_static_property(name, flag)
      : super.get_static_property(name, flag);
  }

  static {
    const prototype = GroupItem.prototype as AuthorValue;
    for (const [layouts, names] of answered_by_repeated) {
      for (const name of names) {
        const own = prototype[name];
        prototype[name] = function (this: GroupItem, ...args: unknown[]) {
          const { repeated } = this as AuthorValue;
          return layouts.includes(this.repeating_layout)
            ? repeated[name](...args)
            : own.apply(this, args);
        };
      }
    }
  }
}

const components = new WeakMap<GenericElement, AuthorValue>();

const without_value = (json: JSONNode): JSONNode =>
  new RuntimeJSON(undefined, json.parent(), json.name(), json.root());
