import type { Page } from '@/lang/elements/Page';
import { or_throw } from '@/lib';
import { owner_error } from '@/logger';

let added: Promise<unknown> | undefined;

/**
 * Calls back once the page's head has what its plugin elements want there, which it gets but once. A
 * script that can't be loaded holds nobody back.
 */
export function before_plugin_element(callback: () => void): void {
  added ??= add_headers(page_headers());
  void added.then(callback);
}

function page_headers(): string {
  const page = or_throw().element.get_page()?.element as Page | undefined;
  return page?.load_plugin_element_headers().join('') ?? '';
}

function add_headers(markup: string): Promise<unknown> {
  const nodes = document.createRange().createContextualFragment(markup);
  const scripts = [...nodes.querySelectorAll<HTMLScriptElement>('script[src]')];
  const loaded = scripts.map((script) => {
    // As they would from the page's own markup, they run in their order.
    if (!script.hasAttribute('async')) script.async = false;
    return new Promise<void>((resolve) => {
      script.addEventListener('load', () => resolve());
      script.addEventListener('error', () => {
        owner_error("A script that a plugin's element needs could not be loaded", {
          display: `A plugin's element needs the script ${script.src}, which could not be loaded`,
        });
        resolve();
      });
    });
  });
  document.head.append(nodes);
  return Promise.all(loaded);
}
