import type { WebElementInstance } from '@/web/instance/WebElementInstance';

declare global {
  /** Set by pages on which an author's own markup may have gone wrong: then none is written. */
  var kestro_safe_mode: boolean | undefined;
}
export const in_safe_mode = (): boolean => !!globalThis.kestro_safe_mode;

/** What a frame may do while nobody has agreed to cookies. */
export const SANDBOX = 'allow-scripts allow-same-origin';

const WAIT_FOR_WINDOW = 100;

/** Makes the markup the frame's document. Gives what ends the wait for a frame without a window. */
export function write_frame(
  frame: HTMLIFrameElement,
  html: string,
  instance: WebElementInstance,
): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const write = () => {
    if (!frame.contentWindow) {
      timer = instance.setTimeout(write, WAIT_FOR_WINDOW);
      return;
    }
    Object.assign(frame.contentWindow, { contents: html });
    // Each document begins with a new window, so that no script meets what an earlier one declared.
    frame.src = 'javascript:window["contents"]';
  };
  write();
  return () => instance.clearTimeout(timer);
}
