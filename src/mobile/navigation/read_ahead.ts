import { GroupItem } from '@/core/core_elements/shared/group_item_node';
import { ElementInstance } from '@/core/element_instance';
import { prepare_cipher } from '@/db/encode_data';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Root } from '@/lang/elements/Root';
import { or_throw } from '@/lib';
import { put_in_order } from '../children_in_order';
import { awaited_of, traits_of } from '../element_notes';
import { fixed_look } from '../hooks/look';
import { work_when_idle } from '../idle';

/** Milliseconds: lets the view that has opened come to rest. Its last rows are drawn when the phone has placed the first. */
const PAUSE = 300;

const known = new Set<string>();

/**
 * Works out what the elements of the views to which a view leads have in common at each opening, in
 * pieces, while nobody waits: a view's first opening takes half as long then. Its own sheets, and what
 * else is hidden in it, come first.
 */
export function read_ahead(view: Root): () => void {
  const pieces = read_behind(view);
  let drop: (() => void) | undefined;
  const timer = setTimeout(() => {
    drop = work_when_idle(() => !pieces.next().done);
  }, PAUSE);
  return () => {
    clearTimeout(timer);
    drop?.();
  };
}

function* read_behind(view: Root): Generator<void> {
  yield prepare_cipher();
  // Each change tells it to the server: the first one would wait for the library that knows it.
  yield void or_throw().current_timezone();
  for (const instance of elements_behind(view)) yield read(instance);
}

function* elements_behind(view: Root): Generator<ElementInstance> {
  yield* elements_of(view);
  for (const event of view.events()) {
    for (const action of event.actions()) {
      const id: unknown = action.get_static_property('element_id');
      if (action.type() !== 'MobileNavigate' || typeof id !== 'string') continue;
      const next = or_throw().app().page(id);
      if (next?.exists()) yield* elements_of(next);
    }
  }
}

function* elements_of(view: GenericElement): Generator<ElementInstance> {
  const id = view.id() as string;
  if (known.has(id)) return;
  known.add(id);
  yield* all_in(stand_in(view));
}

/** In place of the instances that the element will have. A faulty element has none. */
function stand_in(element: GenericElement, above?: ElementInstance): ElementInstance | undefined {
  try {
    const instance = new ElementInstance(element, 'run');
    instance._parent = above;
    return instance;
  } catch {
    // That is told when the view opens, which does without the element.
    return undefined;
  }
}

/** For all that the element holds, as its instances will have them. */
function stand_ins_within(instance: ElementInstance): ElementInstance[] {
  const made: ElementInstance[] = [];
  for (const element of instance.element.definition_or_self.elements().to_array()) {
    const child = stand_in(element, instance);
    if (child) made.push(child);
  }
  instance.children = made;
  return made;
}

function* all_in(instance: ElementInstance | undefined): Generator<ElementInstance> {
  if (!instance) return;
  const within = instance.is_self_nested_custom() ? [] : stand_ins_within(instance);
  yield instance;
  for (const child of within) {
    // What stands in an item of a list is drawn in the list's cells.
    yield* all_in(
      child.element.is_repeating() ? stand_in(new GroupItem(child, 0, 0), instance) : child,
    );
  }
}

/** What is worked out of a definition once, for all its instances, and the code that draws its type. */
function read(instance: ElementInstance): void {
  const { element } = instance;
  try {
    const { Component, has_children } = traits_of(element);
    element.exists();
    element.get_precomputed();
    element.has_transitions();
    element.needs_register();
    awaited_of(element);
    for (const look of Component?.looks ?? []) fixed_look(instance, look);
    if (has_children) put_in_order(instance, [...instance.current_children]);
  } catch {
    // What can't be read fails again when the view opens, where it is told.
  }
}
