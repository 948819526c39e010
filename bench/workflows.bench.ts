/*
 * Compares a workflow of many steps with a bare loop that does the same evaluations and writes.
 * Both cases get their workflow from `open` and then return the function to repeat, so imports and
 * building are done before it is first called. Each repetition starts by putting the state back to
 * 0.
 */
import type { Bench } from './bench.ts';
import { prepare, settle } from './timers.ts';

const STEPS = 1000;

/** Each step adds one to a state of the view. */
async function open() {
  prepare();
  const { actions, open_workflows, set_state, state, workflow } = await import(
    '../test/workflows.ts'
  );
  // One action stands for all the steps. It reads the count when it runs, so a thousand of them
  // add up to 1,000.
  const one_more = set_state('count', state('count', { name: 'plus', args: 1 }));
  const steps = actions(...Array.from({ length: STEPS }, () => one_more));
  return open_workflows({ add: workflow('CustomEvent', {}, steps) });
}

const bench: Bench = {
  'a workflow of 1,000 steps that each set a state': {
    async kestro() {
      const { run, read, page } = await open();
      return () => {
        // Without this a second run would end at 2,000 and fail the check below.
        page.state('custom.count_', 0);
        run('add');
        settle();
        // A workflow that stopped early would otherwise pass for a fast one.
        if (read('count') !== STEPS) throw new Error(`${read('count')} steps have run`);
      };
    },
    async 'evaluating the same properties and writing the same boxes'() {
      const { event, page } = await open();
      const { evaluate_properties } = await import('@/lang/evaluation/node_eval');
      const { get_basic_datasources } = await import('@/lang/evaluation/page_state');
      const { Box } = await import('@/u/shared/async/autorun');
      const steps = event('add').actions().to_array();
      const context = {
        element: page,
        datasources: get_basic_datasources(page.element.root() as never),
      };
      const box = Box(0);
      return () => {
        page.state('custom.count_', 0);
        // The value has to be written before the next step is evaluated, because that step reads
        // it.
        for (const step of steps) {
          const { value } = evaluate_properties(step, context) ?? {};
          page.state('custom.count_', value);
          box(value);
        }
        settle();
      };
    },
  },
};
export default bench;
