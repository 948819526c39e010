import { reloadAppAsync } from 'expo';
import { AppState } from 'react-native';

/**
 * Loads the runtime anew, as if the user had closed the app and opened it again. Android may have closed the
 * window of an app that rests, and loads none without a window: then it waits for its user.
 */
export async function reload(): Promise<void> {
  try {
    await reloadAppAsync();
  } catch (failure) {
    if (AppState.currentState === 'active') throw failure;
    await new Promise<void>((resolve) => {
      const waits = AppState.addEventListener('change', (state) => {
        if (state !== 'active') return;
        waits.remove();
        resolve();
      });
    });
    await reload();
  }
}
