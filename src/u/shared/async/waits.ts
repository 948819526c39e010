import { error, owner_warn } from '@/logger';
import { type KeyBase, WaitFor } from './k_async';

/** An element as the pages' document query hands it out. */
interface PageElement {
  readonly 0?: { readonly isConnected: boolean; readonly outerHTML: string };
  is(selector: string): boolean;
  on(event: 'remove', listener: () => void): unknown;
}

/** Waits for the effect queue of either core: the key is turned while nothing waits to run again. */
export function make_waits(scheduled_key: KeyBase, ...others: KeyBase[]) {
  const idle_keys = [scheduled_key, ...others];

  /** Calls back once nothing waits to run again, but not before 10 ms have passed. */
  function wait_for_updates(callback: () => void): void {
    setTimeout(() => {
      if (idle_keys.every((key) => key.is_turned())) callback();
      else WaitFor(idle_keys, () => wait_for_updates(callback));
    }, 10);
  }

  // The other waits serve web pages only; nothing on the phone calls them.

  /** Calls back once the element stands in the document, unless it is removed before. */
  function wait_for_attached(
    element: PageElement,
    callback: () => void,
    { error_message }: { error_message?: string } = {},
  ): void {
    let removed = false;
    element.on('remove', () => {
      removed = true;
    });
    const attached = () => {
      if (!removed && element[0]?.isConnected) callback();
      return removed || !!element[0]?.isConnected;
    };
    const retry = (wait: number) => {
      if (!attached()) setTimeout(() => retry(wait * 2), wait);
    };

    if (attached()) return;
    WaitFor(scheduled_key, () => {
      if (attached()) return;
      const html = element[0]?.outerHTML;
      if (error_message) {
        owner_warn('element not attached after scheduled_key', { display: error_message, html });
      } else error('element was not attached after autorun.scheduled_key', { html });
      retry(10);
    });
  }

  /** Calls back once an element matches, or with a text that says that none did in time. */
  function wait_for_element(
    selector: string,
    limit: number,
    callback: (failure?: string) => void,
  ): void {
    const poll = setInterval(() => {
      if (!document.querySelector(selector)) return;
      clearInterval(poll);
      clearTimeout(timeout);
      callback();
    }, 100);
    const timeout = setTimeout(() => {
      clearInterval(poll);
      callback(`could not find ${selector} after ${limit} ms`);
    }, limit);
  }

  /** Calls back once the element can be seen. After a third of a second it gives up silently. */
  function wait_for_visible(element: PageElement, callback: () => void): void {
    const visible = () => {
      const is_visible = element.is(':visible');
      if (is_visible) callback();
      return is_visible;
    };
    const retry = (wait: number) => {
      if (wait > 160) return;
      setTimeout(() => {
        if (!visible()) retry(wait * 2);
      }, wait);
    };

    if (visible()) return;
    WaitFor(scheduled_key, () => {
      if (!visible()) retry(10);
    });
  }

  return { wait_for_updates, wait_for_attached, wait_for_element, wait_for_visible };
}
