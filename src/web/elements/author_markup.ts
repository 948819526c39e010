import $ from 'jquery';
import { owner_only_error } from '@/logger';
import { ensure_kestro_error } from '@/u/shared/errors';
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

/** Makes the markup the node's content, and runs the scripts in it. */
export const write_markup = (node: HTMLElement, html: string): void =>
  attempt(node, () => $(node).html(html));

/** Scripts of markup that was written before its node had a place run now. */
export const place_markup = (node: HTMLElement, place: JQuery): void =>
  attempt(node, () => place.append(node));

/** Markup that fails leaves the page as it is, and its author hears of it. */
function attempt(node: HTMLElement, write: () => void): void {
  try {
    UNMANGLED_html_wrap(write);
  } catch (failure) {
    const { stack } = ensure_kestro_error(failure);
    owner_only_error('html bug', {
      display: `Bug in custom html:\n${stack}`,
      prop_name: 'html',
      element: node.outerHTML,
    });
  }
}

/** By its name in the stack an error is known as that of the author's own markup. */
const UNMANGLED_html_wrap = (write: () => void): void => write();
