import { type ReactNode, useCallback, useRef, useState } from 'react';
import { type LayoutChangeEvent, Platform } from 'react-native';
import { makeMutable, type SharedValue, useAnimatedReaction } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { useKeyboard, withKeyboardEasing } from '@/native/keyboard';
import { after_first_view } from '../first_view';
import { useScreenDimensions } from '../hooks/screen';
import type { KeyboardScope } from '../scopes/KeyboardContext';

const is_android = Platform.OS === 'android';

interface PageKeyboard {
  scope: KeyboardScope;
  /** How much of the view the keyboard covers now, in points. Nothing until something can move. */
  covered: SharedValue<number> | undefined;
  /** To be drawn with the view. */
  follower: ReactNode;
  /** Keeps short content scrollable while the keyboard is there. */
  least_height: number | undefined;
  measure_content: ((event: LayoutChangeEvent) => void) | undefined;
}

/** How a view makes way for the keyboard. */
export function usePageKeyboard(): PageKeyboard {
  const [follows, follow] = useState(false);
  const [scope] = useState(() => keyboard_scope(() => follow(true)));
  const [keyboard_height, set_keyboard_height] = useState(0);

  const window_height = useScreenDimensions().height;
  const content_height = useRef(0);
  const measure_content = useCallback(
    (event: LayoutChangeEvent) => {
      if (!keyboard_height) content_height.current = event.nativeEvent.layout.height;
    },
    [keyboard_height],
  );
  const is_short = keyboard_height > 0 && content_height.current <= window_height;
  const covered = follows ? scope.keyboardAdjustment : undefined;
  return {
    scope,
    covered,
    follower: covered && <Follower covered={covered} tell={set_keyboard_height} />,
    least_height: is_short ? window_height + keyboard_height : undefined,
    measure_content: is_android ? measure_content : undefined,
  };
}

/** Its value is made for whoever asks first: a floating group, or the view itself once it follows. */
function keyboard_scope(follow: () => void): KeyboardScope {
  let covered: SharedValue<number> | undefined;
  return {
    shouldHandleKeyboardEvents: true,
    get keyboardAdjustment() {
      covered ??= makeMutable(0);
      return covered;
    },
    // What the view shows comes first. The libraries for it have run by then.
    make_room: () => after_first_view(follow),
  };
}

interface FollowerProps {
  covered: SharedValue<number>;
  /** Told of the height that the keyboard goes to, on Android. */
  tell(height: number): void;
}

function Follower({ covered, tell }: FollowerProps) {
  const { state, height, animationDuration, animationEasing } = useKeyboard();
  useAnimatedReaction(
    () => (state.get() === 'hidden' ? 0 : state.get() && height.get()),
    (target, previous) => {
      if (target === undefined || target === previous) return;
      const [easing, duration] = [animationEasing.get(), animationDuration.get()];
      covered.set(withKeyboardEasing(target, easing, duration));
      if (is_android) scheduleOnRN(tell, target);
    },
  );
  return null;
}
