import type { TextStyle } from 'react-native';
import type { ElementInstance } from '@/core/element_instance';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import type { TransitionData } from './transitions';

/** In terms of views and texts. A key without a value counts as absent. */
export type Style = { -readonly [K in keyof TextStyle]: TextStyle[K] };

/** How one style of an element follows from its properties. */
export interface StyleRule {
  /** Reactive; may wait for data. */
  get: (instance: ElementInstance) => Style;
  moves?: Moves;
}

/** How a style moves from one value to the next. */
export interface Moves {
  /** Where none of these properties can change, nothing moves. */
  watched: (instance: ElementInstance) => readonly string[];
  /** The names under which the element keeps the transitions. */
  keys: (instance: ElementInstance) => readonly string[];
  /**
   * A worklet: the style with animations in place of the values that move. It names every key that
   * the style may ever have, since a key that is missing keeps its last value on the screen. Read only when
   * something moves: `movements` need the library for animations.
   */
  apply: (style: Style, transitions: TransitionData) => Style;
}

/** The value of a property as a view takes it; nothing when it has none. */
export const read = (instance: ElementInstance, name: string) =>
  evaluate_property(instance, name) ?? undefined;
