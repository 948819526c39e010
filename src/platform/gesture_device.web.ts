import type { HostInstance } from 'react-native';
import { getNextHandlerTag } from 'react-native-gesture-handler/lib/module/handlers/getNextHandlerTag';
import recognisers from 'react-native-gesture-handler/lib/module/RNGestureHandlerModule.web';
import type { GestureDevice, HearGesture } from './gesture_device';

export { GestureHandlerRootView as GestureRoot } from 'react-native-gesture-handler';

/** The library's own recognisers of a browser, which hand what they tell to whom they are attached by. */
interface Browser extends GestureDevice {
  attachGestureHandler(
    tag: number,
    view: HostInstance,
    tells: number,
    hearers: { current: Record<string, (event: { nativeEvent: unknown }) => void> },
  ): void;
}

const browser: Browser = recognisers;
export const device: GestureDevice = browser;

export const next_tag: () => number = getNextHandlerTag;

const TO_JAVASCRIPT = 3;

export function attach(tag: number, view: HostInstance, hear: HearGesture): void {
  const tell = ({ nativeEvent }: { nativeEvent: unknown }) =>
    hear(nativeEvent as Parameters<HearGesture>[0]);
  browser.attachGestureHandler(tag, view, TO_JAVASCRIPT, {
    current: { onGestureHandlerEvent: tell, onGestureHandlerStateChange: tell },
  });
}

export const detach = (tag: number): void => browser.dropGestureHandler(tag);
