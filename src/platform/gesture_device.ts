import {
  DeviceEventEmitter,
  findNodeHandle,
  type HostInstance,
  TurboModuleRegistry,
} from 'react-native';
import type { GestureHandlerRootView } from 'react-native-gesture-handler';

/** In points: in the view that feels the finger, and on the screen. */
export interface Place {
  x: number;
  y: number;
  absoluteX: number;
  absoluteY: number;
}

/** What a recogniser tells: of its state, or of the fingers that it follows. */
export interface GestureNews extends Place {
  handlerTag: number;
  state: number;
  /** Only where the state has changed. */
  oldState?: number;
  /** Only of fingers. */
  eventType?: number;
  changedTouches?: Place[];
  pointerType: number;
}
export type HearGesture = (news: GestureNews) => void;

/** The library's own module of the device: it knows each recogniser by its tag. */
export interface GestureDevice {
  createGestureHandler(kind: string, tag: number, settings: object): void;
  configureRelations(
    tag: number,
    relations: Record<'waitFor' | 'simultaneousHandlers' | 'blocksHandlers', readonly number[]>,
  ): void;
  dropGestureHandler(tag: number): void;
}
interface Phone extends GestureDevice {
  /** Has what was asked for since the last call done. */
  flushOperations(): void;
  attachGestureHandler(tag: number, view: number, tells: number): void;
}

// The library itself brings all kinds of gestures and the animations: the first view needs two small parts.
const phone = TurboModuleRegistry.getEnforcing('RNGestureHandlerModule') as unknown as Phone;
export const device: GestureDevice = phone;

/** Goes around everything that feels fingers. The device's module has to be there before. */
export const GestureRoot: typeof GestureHandlerRootView =
  require('react-native-gesture-handler/src/components/GestureHandlerRootView').default;

/** Counts for the library, too. */
export const next_tag: () => number =
  require('react-native-gesture-handler/src/handlers/getNextHandlerTag').getNextHandlerTag;

/** The library's number for those that are answered here and not by an animation. */
const TO_JAVASCRIPT = 4;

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
