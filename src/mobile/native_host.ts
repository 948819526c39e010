import { NativeEventEmitter, NativeModules } from 'react-native';

/** The native host's own module. A host may lack it, or any operation of it. */
interface KestroModule {
  addListener(event: string): void;
  removeListeners(count: number): void;
  loadInnerApp?(app_data: unknown): void;
  ownerError?(message: string, is_fatal: boolean): void;
  setGoogleMapsKey?(key: string): Promise<void>;
}

const host: KestroModule | undefined = NativeModules.KestroModule ?? undefined;
const host_events = host && new NativeEventEmitter(host);

/** "ReloadInnerApp": fetch the inner app again. "ExitedInnerApp": the user left it. */
type HostEvent = 'ReloadInnerApp' | 'ExitedInnerApp';

/** Gives a function that ends the subscription. */
export function addEventListener(event: HostEvent, handler: (event?: unknown) => void): () => void {
  const subscription = host_events?.addListener(event, handler);
  return () => subscription?.remove();
}

export function loadInnerApp(app_data: unknown): void {
  host?.loadInnerApp?.(app_data);
}

export function ownerError(message: string, is_fatal = false): void {
  host?.ownerError?.(message, is_fatal);
}

/** Resolves when the host has taken the key. */
export async function setGoogleMapsKey(key: string): Promise<void> {
  await host?.setGoogleMapsKey?.(key);
}
