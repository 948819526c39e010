/** Tells each time that the user leaves the page (false) or comes back to it (true). */
export function on_visibility_change(listener: (is_visible: boolean) => void): void {
  // Shared code may have made a document that only bears the name.
  globalThis.document?.addEventListener?.('visibilitychange', () =>
    listener(document.visibilityState === 'visible'),
  );
}
