import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Order } from './children_in_order';
import type { Width } from './follows_content';
import { getNativeComponent, type NativeComponent } from './nativeComponentRegistry';

/**
 * What holds for all instances of an element when they are drawn. It is worked out for the first of them,
 * or before the view opens, and kept with the element: a table takes longer to ask than the rest of a draw.
 */
export interface Notes {
  traits?: Traits;
  /** Whether workflows wait for a tap, or for a press, and whether a tap may be refused at times. */
  awaited?: { taps: boolean; presses: boolean; may_be_disabled: boolean };
  remembers?: boolean;
  /** Of what it holds. */
  order?: Order;
  width?: Width;
}

export const notes_of = (element: GenericElement): Notes => {
  element.notes ??= {};
  return element.notes as Notes;
};

export interface Traits {
  Component: NativeComponent | undefined;
  /** Whether what it holds is drawn with it. */
  has_children: boolean;
  /** Whether that is nothing. */
  is_empty: boolean;
  shows_hidden: boolean;
  draws_own_children: boolean;
}

export function traits_of(element: GenericElement): Traits {
  const notes = notes_of(element);
  notes.traits ??= find_traits(element);
  return notes.traits;
}

function find_traits(element: GenericElement): Traits {
  const { E } = element;
  const draws_own_children = element.draws_own_children();
  const may_hold = element.can_have_children() && !draws_own_children;
  const is_empty =
    may_hold && !E.register_children && !element.definition_or_self.elements().length;
  return {
    Component: getNativeComponent(element),
    has_children: may_hold && !is_empty,
    is_empty,
    shows_hidden: !!E.render_when_invisible,
    draws_own_children,
  };
}

export function awaited_of(element: GenericElement) {
  const notes = notes_of(element);
  notes.awaited ??= find_awaited(element);
  return notes.awaited;
}

function find_awaited(element: GenericElement) {
  const taps = element.get_related_workflows('ButtonClicked').length > 0;
  return {
    taps,
    presses: element.get_related_workflows('ElementPressed').length > 0,
    may_be_disabled: taps && !!element.get_styleable_static_property('button_disabled', true),
  };
}

/** Drawn anew, these are as they were. All others may have words that somebody types, or be scrolled. */
const forgetful = new Set([
  'Button',
  'CustomElement',
  'Group',
  'GroupItem',
  'Icon',
  'Image',
  'Shape',
  'Text',
]);

/** Whether users would lose something if the element were drawn anew, with all that it holds. */
export function remembers(element: GenericElement): boolean {
  const notes = notes_of(element);
  if (notes.remembers === undefined) {
    // A reusable element may hold itself, and asks again.
    notes.remembers = true;
    notes.remembers = !forgetful.has(element.type()) || holds_memories(element);
  }
  return notes.remembers;
}

const holds_memories = (element: GenericElement): boolean =>
  element.can_have_children() && element.definition_or_self.elements().to_array().some(remembers);
