import { DeviceEventEmitter, findNodeHandle, type HostInstance } from 'react-native';
import type {
  GestureEventPayload,
  GestureHandlerRootView,
  GestureTouchEvent,
  HandlerStateChangeEventPayload,
  TapGestureHandlerEventPayload,
} from 'react-native-gesture-handler';
import type { ActionType } from 'react-native-gesture-handler/lib/typescript/ActionType';
import type { Spec } from 'react-native-gesture-handler/lib/typescript/specs/NativeRNGestureHandlerModule';
import type { GestureRelations } from 'react-native-gesture-handler/lib/typescript/v3/types';

/** In points: in the view that feels the finger, and on the screen. */
export type Place = TapGestureHandlerEventPayload;

/** What a recogniser tells: of its state, or of the fingers that it follows. */
export type GestureNews = (StateNews & Place) | GestureTouchEvent;
/** It has a last state only where the state has changed. */
type StateNews = GestureEventPayload & Partial<HandlerStateChangeEventPayload>;
export type HearGesture = (news: GestureNews) => void;

/** The library's own module of the device: it knows each recogniser by its tag. */
export interface GestureDevice {
  createGestureHandler(
    kind: 'TapGestureHandler' | 'LongPressGestureHandler',
    tag: number,
    settings: object,
  ): void;
  configureRelations(tag: number, relations: GestureRelations): void;
}

// The library itself brings all kinds of gestures and the animations: the first view needs three small parts.
const phone: Spec =
  require('react-native-gesture-handler/src/specs/NativeRNGestureHandlerModule').default;
export const device: GestureDevice = phone;

/** Goes around everything that feels fingers. The device's module has to be there before. */
export const GestureRoot: typeof GestureHandlerRootView =
  require('react-native-gesture-handler/src/components/GestureHandlerRootView').default;

/** Counts for the library, too. */
export const next_tag: () => number =
  require('react-native-gesture-handler/src/handlers/getNextHandlerTag').getNextHandlerTag;

/** Else an animation answers. */
const TO_JAVASCRIPT: typeof ActionType.JS_FUNCTION_NEW_API = 4;

const hearers = new Map<number, HearGesture>();
const tell: HearGesture = (news) => hearers.get(news.handlerTag)?.(news);
DeviceEventEmitter.addListener('onGestureHandlerEvent', tell);
DeviceEventEmitter.addListener('onGestureHandlerStateChange', tell);

let will_flush = false;
function flush_soon(): void {
  if (will_flush) return;
  will_flush = true;
  setImmediate(() => {
    will_flush = false;
    phone.flushOperations();
  });
}

export function attach(tag: number, view: HostInstance, hear: HearGesture): void {
  const handle = findNodeHandle(view);
  if (handle == null) return;
  hearers.set(tag, hear);
  phone.attachGestureHandler(tag, handle, TO_JAVASCRIPT);
  flush_soon();
}

export function detach(tag: number): void {
  hearers.delete(tag);
  phone.dropGestureHandler(tag);
  flush_soon();
}
