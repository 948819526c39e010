import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { actions, open_workflows, set_state, state, workflow } from '../../../test/workflows';

vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import '@/core/core_elements';
import { register_logger } from '@/logger';

const logged = vi.fn();
beforeEach(() => {
  logged.mockClear();
  register_logger({ log: logged });
});
afterEach(() => {
  vi.useRealTimers();
});

const plus = (amount: number) => ({ name: 'plus', args: amount });

test('actions run in order, and each sees what those before it have changed', async () => {
  const { run, read } = open_workflows({
    add: workflow(
      'CustomEvent',
      {},
      actions(
        set_state('count', 1),
        set_state('count', state('count', plus(2))),
        set_state('count', state('count', plus(3))),
      ),
    ),
  });
  const events = await run('add');
  expect(events.map((event) => event.id())).toEqual(['add']);
  expect(read('count')).toBe(6);
});

test('a workflow may be longer than the stack is deep', async () => {
  const steps = Array.from({ length: 3000 }, (_, at) => set_state('count', at));
  const { run, read } = open_workflows({ long: workflow('CustomEvent', {}, actions(...steps)) });
  await run('long');
  expect(read('count')).toBe(2999);
});
