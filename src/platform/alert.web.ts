import type { AlertButton } from './alert';

/**
 * The browser's own dialogs know one or two answers: "OK" presses the last button that is not a
 * way out, "Cancel" the one that is.
 */
export function alert(title: string, message?: string, buttons: AlertButton[] = []): void {
  const text = [title, message].filter(Boolean).join('\n\n');
  const cancel = buttons.find((button) => button.style === 'cancel');
  const accept = buttons.findLast((button) => button !== cancel);
  if (cancel && accept) {
    (window.confirm(text) ? accept : cancel).onPress?.();
    return;
  }
  window.alert(text);
  (accept ?? cancel)?.onPress?.();
}
