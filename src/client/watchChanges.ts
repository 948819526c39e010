/**
 * Calls back when the app's definition or the platform's breaking revision has changed. Nothing
 * brings such news to the device yet, so it never does.
 */
export function watchChanges(_processor: null | undefined, _refresh: () => void): void {}
