import { type ComponentType, createElement, useRef, useState } from 'react';
import { Animated as library, ScrollView, View } from 'react-native';

/*
 * Bundled in place of the platform's animations where the libraries for screens, tabs and lists ask for them.
 * These make several animated values for each screen and list, and have the platform's thread of animations
 * follow them, though hardly anybody reads one. Here a value comes to be when it is first asked for something,
 * and a component is the plain one until it is given something that moves.
 */

type Value = library.Value;
type Animation = library.CompositeAnimation;

/** By the value: what has come to be of it. */
const found = new WeakMap<object, () => object | undefined>();

/** What `make` gives, once something is asked that `before` can't answer. */
function late<T extends object>(make: () => T, before: Partial<T> = {}): T {
  let made: T | undefined;
  const get_made = () => {
    made ??= make();
    return made;
  };
  const value = new Proxy({} as T, {
    get(_, name) {
      if (!made && Object.hasOwn(before, name)) return before[name as keyof T];
      const member: unknown = Reflect.get(get_made(), name);
      return typeof member === 'function' ? member.bind(made) : member;
    },
    set: (_, name, member) => Reflect.set(get_made(), name, member),
    has: (_, name) => name in get_made(),
    getPrototypeOf: () => Object.getPrototypeOf(get_made()),
  });
  found.set(value, () => made);
  return value;
}

export function late_value(first: number, config?: library.AnimatedConfig): Value {
  let value = first;
  let offset = 0;
  const make = () => {
    const made = new library.Value(value, config);
    if (offset) made.setOffset(offset);
    return made;
  };
  return late(make, {
    setValue: (told) => {
      value = told;
    },
    setOffset: (told) => {
      offset = told;
    },
  });
}

/** For `new`, which gives what the function gives. */
function LateValue(first: number, config?: library.AnimatedConfig) {
  return late_value(first, config);
}

export function useAnimatedValue(first: number, config?: library.AnimatedConfig): Value {
  const [value] = useState(() => late_value(first, config));
  return value;
}

function tell(mapping: unknown, news: unknown): void {
  if (typeof mapping !== 'object' || mapping === null) return;
  if (found.has(mapping)) (mapping as Value).setValue(news as number);
  else for (const [name, part] of Object.entries(mapping)) tell(part, (news as never)?.[name]);
}

type Listener = (...news: unknown[]) => void;
const event = (mapping: unknown[], { listener }: { listener?: Listener } = {}): Listener =>
  function tell_of_event(...news) {
    tell(mapping, news);
    listener?.(...news);
  };

/** Takes no time, and nobody has asked for its value. */
class Jump {
  readonly value: Value;
  readonly config: library.TimingAnimationConfig;
  constructor(value: Value, config: library.TimingAnimationConfig) {
    this.value = value;
    this.config = config;
  }
}
const timing = (value: Value, config: library.TimingAnimationConfig): Animation | Jump =>
  config.duration === 0 && found.has(value) && !found.get(value)?.()
    ? new Jump(value, config)
    : library.timing(value, config);

function parallel(animations: (Animation | Jump)[]): Pick<Animation, 'start'> {
  if (!animations.every((each) => each instanceof Jump))
    return library.parallel(
      animations.map((each) =>
        each instanceof Jump ? library.timing(each.value, each.config) : each,
      ),
    );
  return {
    start(tell_end) {
      for (const { value, config } of animations) value.setValue(config.toValue as number);
      requestAnimationFrame(() => tell_end?.({ finished: true }));
    },
  };
}

const is_animated = (value: unknown): boolean =>
  typeof value === 'object' && value !== null && '__attach' in value;
const style_moves = (style: unknown): boolean =>
  typeof style === 'object' &&
  style !== null &&
  (is_animated(style) || Object.values(style).some(style_moves));

type Props = { style?: unknown };
const drawn_plainly = new Set<unknown>();

function plain_first(
  Plain: ComponentType<Props>,
  make_animated: () => unknown,
  others?: object,
): ComponentType<Props> {
  let Animated: ComponentType<Props>;
  function PlainFirst(props: Props) {
    const moves = useRef(false);
    moves.current ||= Object.values(props).some(is_animated) || style_moves(props.style);
    if (moves.current) {
      Animated ??= make_animated() as ComponentType<Props>;
      return createElement(Animated, props);
    }
    // As around what moves: the platform keeps a view of its own for it.
    return createElement(Plain, { ...others, ...props, collapsable: false } as Props);
  }
  drawn_plainly.add(PlainFirst);
  return PlainFirst;
}

export const Animated = {
  Value: LateValue as unknown as typeof library.Value,
  View: plain_first(View as ComponentType<Props>, () => library.View),
  ScrollView: plain_first(ScrollView as unknown as ComponentType<Props>, () => library.ScrollView, {
    scrollEventThrottle: 0.0001,
  }),
  createAnimatedComponent: (component: ComponentType<Props>) =>
    drawn_plainly.has(component)
      ? component
      : plain_first(component, () => library.createAnimatedComponent(component)),
  add: (a: Value, b: Value | number) => late(() => library.add(a, b)),
  event,
  timing,
  spring: (value: Value, config: library.SpringAnimationConfig) => library.spring(value, config),
  parallel,
};
