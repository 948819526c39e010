/*
 * Joins gesture recognisers to views through the library's browser module. `attach` hands the
 * module its handlers directly, so no table of hearers and no event emitter is needed here. The
 * tag ties the calls together: the recogniser that was attached by it is dropped by it in
 * `detach`.
 */
import type { HostInstance } from 'react-native';
import { getNextHandlerTag } from 'react-native-gesture-handler/lib/module/handlers/getNextHandlerTag';
import browser from 'react-native-gesture-handler/lib/module/RNGestureHandlerModule.web';
import type { ActionType } from 'react-native-gesture-handler/lib/typescript/ActionType';
import type { GestureDevice, GestureNews, HearGesture } from './gesture_device';

export { GestureHandlerRootView as GestureRoot } from 'react-native-gesture-handler';

export const device: GestureDevice = browser;

export const next_tag: () => number = getNextHandlerTag;

const TO_JAVASCRIPT: typeof ActionType.JS_FUNCTION_OLD_API = 3;

export function attach(tag: number, view: HostInstance, hear: HearGesture): void {
  // States and touches arrive by three handlers but are told to one hearer, which gets the news
  // itself without the event around it.
  const tell = ({ nativeEvent }: { nativeEvent: unknown }) => hear(nativeEvent as GestureNews);
  browser.attachGestureHandler(tag, view, TO_JAVASCRIPT, {
    current: {
      onGestureHandlerEvent: tell,
      onGestureHandlerTouchEvent: tell,
      onGestureHandlerStateChange: tell,
    },
  });
}

export const detach = (tag: number): void => browser.dropGestureHandler(tag);
