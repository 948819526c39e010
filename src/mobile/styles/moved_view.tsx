import { type ComponentType, type Ref, useImperativeHandle } from 'react';
import type { HostInstance } from 'react-native';
import Animated from 'react-native-reanimated';
import type { ViewRef } from './layoutHooks';

interface Props {
  view: ViewRef;
  /** Of `useAnimatedStyle`. */
  style?: object;
  animatedProps?: object;
}

function Elsewhere({ view, ref }: Props & { ref?: Ref<HostInstance> }) {
  useImperativeHandle(ref, () => view.current as HostInstance, [view]);
  return null;
}

/**
 * Gives an animated style to a view that is drawn elsewhere, without a word of this. So a view that seldom
 * moves is a plain one until then, and needs no library for animations; it stays on the screen as it is.
 */
export const MovedView = Animated.createAnimatedComponent(Elsewhere) as ComponentType<Props>;
