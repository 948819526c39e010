/** @jsxImportSource solid-js */
import { For } from 'solid-js';
import { createWatcher } from '@/core/core_elements/components/autorun_hooks';
import { known_issues } from './all_issues.ts';
import { go } from './place.ts';

/**
 * Each issue brings the address of its place, and pressing its name hands that to `go`. The list
 * is watched, so it follows `known_issues` without being asked again.
 */
export function Issues() {
  const issues = createWatcher(known_issues, { fallback: [] });
  return (
    <ul aria-label="Issues">
      <For each={issues()}>
        {({ message, name, address }) => (
          <li>
            <button type="button" onClick={() => go(address)}>
              {name}
            </button>{' '}
            {message}
          </li>
        )}
      </For>
    </ul>
  );
}
