import { type ComponentType, type Ref, useEffect, useImperativeHandle } from 'react';
import type { HostInstance } from 'react-native';
import Animated from 'react-native-reanimated';
import type { ViewRef } from './layoutHooks';
import type { Rests } from './rest';
import type { Style } from './rules';

interface Props {
  view: ViewRef;
  /** Of `useAnimatedStyle`. */
  style?: object;
  /** The same for properties of the view. */
  animatedProps?: object;
  rests: Rests;
}

interface Given {
  view: ViewRef;
  rests: Rests;
  ref?: Ref<HostInstance>;
  /** Where the style began and, once it rests, what it has become. */
  style?: readonly Style[];
  nativeID?: string;
  collapsable?: boolean;
}

function Elsewhere({ view, rests, ref, style, nativeID: _, collapsable: __, ...props }: Given) {
  useImperativeHandle(ref, () => view.current as HostInstance, [view]);
  const become = style?.[1];
  useEffect(() => {
    if (become) rests({ ...props, ...become });
  });
  return null;
}

/**
 * Gives an animated style to a view that is drawn elsewhere, without a word of this. So a view that seldom
 * moves is a plain one until then, and needs no library for animations; it stays on the screen as it is.
 */
export const MovedView = Animated.createAnimatedComponent(Elsewhere) as ComponentType<Props>;
