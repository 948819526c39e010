/*
 * Reads how one property of an element or a style is animated. The key of the stored node is the
 * property's name, and its children hold the duration and the timing function. duration() and fn()
 * give null where nothing usable is stored; the defaults are offered through field_names() alone.
 * The editor methods reach captions and the property panel through the owner.
 */
import type { EditorLib } from '@/editor/host';
import type { FieldNames } from '@/lang/contracts/fields';
import type { AuthorValue, JSONNode } from '@/lang/contracts/values';
import { holder } from '@/lang/holder';
import { type AppNode, HasProperties, new_element } from '@/lang/nodes';
import { type LibObject, or_throw } from '@/lib';
import * as logger from '@/logger';

const default_transition = { duration: 200, fn: 'ease' };

export const transition_fns = [
  'ease',
  'ease-in',
  'ease-out',
  'ease-in-out',
  'linear',
  'step-start',
  'step-end',
];

/** How a property moves from one value to the next. */
export class Transition extends HasProperties {
  static override lang_constructor = 'Transition';
  static readonly transition_fns = transition_fns;
  static readonly default_transition = default_transition;

  /** The element or style that the transition belongs to. */
  readonly owner: AppNode | undefined;

  constructor(json: JSONNode, owner?: AppNode) {
    super(json);
    this.owner = owner;
    // Only logged: context_element() then finds the holder from the JSON.
    if (!owner) logger.error('transition created without owner');
  }

  context_element(): AuthorValue {
    return this.owner ?? new_element(holder(this.json));
  }
  /** The name of the animated property. */
  prop_name(): string {
    return this.json.name();
  }
  duration_node(): JSONNode {
    return this.json.child('duration');
  }
  /** Milliseconds. */
  duration(): number | null {
    const stored = this.duration_node().get();
    // A text or a stored expression gives null as well, while 0 is kept as a number.
    return typeof stored === 'number' ? stored : null;
  }
  fn_node(): JSONNode {
    return this.json.child('fn');
  }
  fn(): string | null {
    return this.json.text('fn');
  }
  override field_names(): FieldNames {
    return {
      fn: { default: default_transition.fn },
      duration: { default: default_transition.duration },
      prop_name: {},
    };
  }

  // For the editor.

  prop_name_display(): string | undefined {
    const element = this.context_element();
    const metadata = element.get_field_metadata()?.[this.prop_name()];
    // Metadata ends the search even when it has no caption; the field list serves only properties
    // without metadata.
    if (metadata) return metadata.caption;
    const field = element
      .fields(true)
      .find((one: { name: string }) => one.name === this.prop_name());
    return field?.long_caption ?? field?.caption;
  }
  find_in_editor(_flag: boolean, callback: () => void, option?: AuthorValue): void {
    const element = this.context_element();
    const { property_editor } = or_throw() as LibObject & EditorLib;
    element.find_in_editor_raw(option);
    // A style's root is null, so the comparison is undefined > 0, which is false, and the
    // 'transitions' tab is chosen.
    const is_responsive = element.root()?.get_responsive_version() > 0;
    property_editor.select_tab(is_responsive ? 'appearance' : 'transitions');
    // Runs after the tab is selected, within the same call.
    callback();
  }
}
