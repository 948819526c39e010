import { createEffect, on } from 'solid-js';
import { createWatcher } from '@/core/core_elements/components/autorun_hooks';
import { appquery } from '@/lang/appquery';
import type { EditorNode } from '@/lang/editor_json/node';
import type { Root } from '@/lang/elements/Root';
import { make } from './add.ts';

/* The runtime keeps the issues of a page while somebody edits it. What pages rest on changes elsewhere. */

/** Lists the issues of the page as it is now, for all of the app's authors. */
export const check_again = (root: Root): void =>
  make(() => {
    // Only those are followed that somebody has asked for.
    for (const part of [...root.elements(), ...root.events()]) part.exists();
    (root.json as EditorNode).run_indexers();
  });

/** Milliseconds in which the author can go on. */
const PAUSE = 200;

export async function check_all(roots: readonly Root[]): Promise<void> {
  for (const root of roots) {
    check_again(root);
    await new Promise((resolve) => setTimeout(resolve, PAUSE));
  }
}

const SHARED = ['user_types', 'option_sets', 'styles', 'settings'];

const names_of_parts = (root: Root | null | undefined) =>
  root && [...root.elements(), ...root.events()].map((part) => part.id()).join();

/**
 * Checks the page that is open when it is opened, when something new is on it, and when anybody changes what
 * all pages share.
 */
export function keep_checked(open: () => Root | null | undefined): void {
  const shared = createWatcher(() => SHARED.map((part) => appquery.app().json.child(part).raw()));
  const parts = createWatcher(names_of_parts, { inputs: [open] });
  createEffect(
    on([open, shared, parts], ([root]) => {
      if (root) check_again(root);
    }),
  );
}
