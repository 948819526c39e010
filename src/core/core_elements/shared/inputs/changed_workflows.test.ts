/*
 * Drives an input through submits and counts how often its change workflow runs, by a state that
 * each run raises by one. The first submit has to finish before the state force_pressed is set by
 * hand to hold the next ones back.
 */
import '@/mobile/prelude';
import { expect, test, vi } from 'vitest';
import '@/core/core_elements';
import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';
import {
  actions,
  open_workflows,
  set_state,
  state,
  workflow,
} from '../../../../../test/workflows.ts';

test('a change that comes while the workflows of the last one run is told after them', async () => {
  const one_more = state('count', { name: 'plus', args: 1 });
  const changed = workflow(
    'InputChanged',
    { element_id: 'name' },
    actions(set_state('count', one_more)),
  );
  const { find, read } = open_workflows(
    { changed },
    {
      elements: { name: { type: 'Input' } },
      definitions: { 'Element:Input': registered_elements.Input },
      lib: { element: { emit: vi.fn() } as never },
    },
  );
  const input = find('name');
  input.message('user_submit', 'E');
  await expect.poll(() => read('count')).toBe(1);
  await expect.poll(() => input.state('force_pressed')).toBe(false);
  input.state('force_pressed', true);
  input.message('user_submit', 'Em');
  input.message('user_submit', 'Emma');
  // Neither "Em" nor "Emma" has run anything yet; after the release the count is expected at 2,
  // one run for both.
  expect(read('count')).toBe(1);
  input.state('force_pressed', false);
  await expect.poll(() => read('count')).toBe(2);
});
