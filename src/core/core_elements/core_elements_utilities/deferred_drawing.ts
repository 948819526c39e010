import type { ElementInstance } from '@/core/element_instance';
import { appquery } from '@/lang/appquery';
import type { StoredJSON } from '@/lang/contracts/values';
import type { Root } from '@/lang/elements/Root';
import { raw_to_child_names } from '@/lang/json/json_keys';
import { S } from '@/lang/json/shrinks';
import { FakeKey, type KeyBase, KeyList, MakeKey, WaitFor } from '@/u/shared/async/k_async';
import { is_UUID } from '@/u/shared/ids';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';

/*
 * On a web page an element may wait with its drawing until somebody sees it. These decide which may,
 * and hand out the draws.
 */

const deferrable_types = new Set([
  ...['Alert', 'AutocompleteDropdown', 'Button', 'Checkbox', 'CustomDefinition', 'DateInput'],
  ...['Dropdown', 'FileInput', 'FloatingGroup', 'Group', 'GroupFocus', 'GroupWithFocus', 'Icon'],
  ...['Image', 'Input', 'Link', 'MultiLineInput', 'Page', 'PictureInput', 'Popup'],
  ...['PoweredByKestro', 'RadioButtons', 'RepeatingGroup', 'Shape', 'SliderInput'],
  ...['TableMainAxis', 'TableCrossAxis', 'TableCell', 'Text'],
]);

/** Elements whose children are registered with the page, since something in them can't wait. */
const must_register = new Set<string>();
/** Reusable elements that were looked through, and those that are being looked through. */
const examined = new Set<string>();
const being_examined = new Set<string>();

export const mustRegisterId = (id: string): boolean => must_register.has(id);

/** Looks through a page, or the definition of a reusable element, for what can't wait. */
export function checkNonDeferrable(root: Root): void {
  const id = root.id();
  const stored = root.json._raw();
  if (stored?.id) can_wait(stored);
  const all_events_wait = root.events().every((event) => event.deferrable());
  if (id && !(root.is_responsive_v1() && all_events_wait)) must_register.add(id);
}

function can_wait(stored: StoredJSON): boolean {
  const elements = stored[S.elements];
  // Each is looked at: they have answers of their own.
  const children = raw_to_child_names(elements)
    .map((key) => elements[key])
    .filter((child) => child?.id)
    .map(can_wait);
  const answer = children.every(Boolean) && may_defer(stored);
  if (!answer) must_register.add(stored.id);
  return answer;
}

function may_defer(stored: StoredJSON): boolean {
  const type: string = stored[S.type];
  if (deferrable_types.has(type) || is_UUID(type)) return true;
  const properties = stored[S.properties];
  if (type === 'HTML') return properties?.defer_drawing === true;
  return type === 'CustomElement' && definition_may_defer(properties?.[S.custom_id]);
}

function definition_may_defer(custom_id: unknown): boolean {
  if (typeof custom_id !== 'string') return false;
  const definition = appquery.custom_definition(custom_id);
  // One that contains itself is met again before it is known.
  if (!definition?.exists() || being_examined.has(custom_id)) return false;
  if (!examined.has(custom_id)) {
    being_examined.add(custom_id);
    checkNonDeferrable(definition);
    being_examined.delete(custom_id);
    examined.add(custom_id);
  }
  return !must_register.has(custom_id);
}

interface Draws {
  onDraw(instance: WebElementInstance): void;
  /** Somebody else needs the size of an element that isn't seen yet. */
  onSizeDraw(instance: WebElementInstance): void;
}

/** Has each element drawn as soon as it and all that holds it are seen. */
export function watchDraw(root: WebElementInstance, draws: Draws): void {
  watch(root, FakeKey(), draws);
}

function watch(instance: WebElementInstance, parent_key: KeyBase, draws: Draws): void {
  const seen = seen_key(instance);
  const draw = new KeyList([parent_key, seen]);
  if (draw.is_turned()) {
    draws.onDraw(instance);
    watch_children(instance, FakeKey(), draws);
    return;
  }
  draws.onSizeDraw(instance);
  WaitFor(draw, () => draws.onDraw(instance));
  const { element } = instance;
  WaitFor(element.no_size_when_hidden() ? seen : FakeKey(), () => {
    if (element.ignores_child_sizes()) {
      WaitFor(draw, () => watch_children(instance, FakeKey(), draws));
    } else watch_children(instance, draw, draws);
  });
}

function seen_key(instance: ElementInstance): KeyBase {
  if (instance._is_visible || instance.is_visible(true)) return FakeKey();
  const key = MakeKey(null, `${instance.element_id()} turned visible`);
  instance._is_visible_cbs ??= [];
  instance._is_visible_cbs.push(() => key.turn());
  return key;
}

function watch_children(instance: WebElementInstance, parent_key: KeyBase, draws: Draws): void {
  const { element } = instance;
  if (element.draws_own_children()) return;
  const walk = () => {
    for (const child of instance.children) {
      // The others are placed apart from what holds them, and begin a walk of their own.
      if (child.element.added_to_container()) watch(child, parent_key, draws);
    }
  };
  const is_drawn_by_hooks = instance.is_solid_initialized && !element.E.solid_component;
  if (is_drawn_by_hooks && instance.children.length) instance.wait_for_first_draw(walk);
  else walk();
}
