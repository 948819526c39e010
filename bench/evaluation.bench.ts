/*
 * Times 1,000 instances with ten properties each, first when they are evaluated for the first time
 * and then after a change of one box. open_app does it with real expressions, only_core with bare
 * watchers of the same pattern, so the difference is the cost of the language. Both give a box and
 * a draw(), from which the loop at the end makes one contestant for each row. The box is of use
 * only after draw(), when effects follow it.
 */
import type { Bench } from './bench.ts';
import { prepare, settle } from './timers.ts';

const INSTANCES = 1000;
/** Of each instance: five fixed, and five that follow the app's data. */
const fixed = ['a', 'b', 'c', 'd', 'e'];
const following = ['f', 'g', 'h', 'i', 'j'];

/** Half of these read one box, the others have a condition and two operators. */
async function open_app() {
  prepare();
  const { open_world, show_element, source } = await import('../test/world.ts');
  const { evaluate_property } = await import('@/lang/evaluation/element_eval');
  const { autorun, Box } = await import('@/u/shared/async/autorun');
  const { new_element } = await import('@/lang/nodes');

  const box = Box(0);
  const other = Box(1);
  const plus = (next?: object) => ({ type: 'Message', name: 'plus', args: 1, next });
  const read_box = { type: 'Box' };
  // With other at 1 this comes to 1 + 1 + 1 = 3.
  const with_operators = { type: 'Other', next: plus(plus()) };
  // The value of other stays 1, so this condition has to be evaluated but does not hold, and the
  // state's 0 is not used.
  const condition = { type: 'Other', next: { type: 'Message', name: 'greater_than', args: 5 } };
  // Odd sums read the box. For instance 0 these are g and i, for instance 1 they are f, h and j:
  // two and a half on average, hence 2,500 of the 10,000 properties.
  const properties = (at: number) => ({
    ...Object.fromEntries(fixed.map((name) => [name, name])),
    ...Object.fromEntries(
      following.map((name, index) => [name, (at + index) % 2 ? read_box : with_operators]),
    ),
  });
  const states = (at: number) => ({
    0: {
      condition,
      properties: Object.fromEntries(
        following.filter((_, index) => !((at + index) % 2)).map((name) => [name, 0]),
      ),
    },
  });
  const elements = Object.fromEntries(
    Array.from({ length: INSTANCES }, (_, at) => [
      `e${at}`,
      { id: `e${at}`, type: 'Text', properties: properties(at), states: states(at) },
    ]),
  );
  const app = open_world({
    sources: { Box: source('number', () => box()), Other: source('number', () => other()) },
    definitions: { 'Element:Text': { field_names: {} } },
    app: { pages: { p: { id: 'p', name: 'p', type: 'Page', elements } } },
  });
  const page = app.json.child_by_path('pages.p.elements');
  const instances = Object.keys(elements).map((id) => show_element(new_element(page.child(id))));
  const names = [...fixed, ...following];

  return {
    box,
    /** Each instance is drawn by an effect of its own. */
    draw() {
      for (const instance of instances) {
        // One effect reads all ten names. As each instance has two or three that read the box, a
        // single change concerns all 1,000 effects.
        autorun(() => {
          for (const name of names) evaluate_property(instance, name);
        });
      }
      settle();
    },
  };
}

/** The same number of watchers and effects, without anything to evaluate. */
async function only_core() {
  prepare();
  const { autorun, Box, Watcher } = await import('@/u/shared/async/autorun');
  const box = Box(0);
  const other = Box(1);
  return {
    box,
    draw() {
      for (let at = 0; at < INSTANCES; at++) {
        // One watcher for the condition is shared by the instance's two or three that ask it. It
        // gives false, so they go on to 1 + 2 = 3, like the expressions above.
        const is_on = Watcher(() => other() > 5);
        const watchers = following.map((_, index) =>
          (at + index) % 2 ? Watcher(() => box()) : Watcher(() => is_on.get() || other() + 2),
        );
        autorun(() => {
          for (const watcher of watchers) watcher.get();
        });
      }
      settle();
    },
  };
}

type Work = Awaited<ReturnType<typeof only_core>>;
const contestants: Record<string, () => Promise<Work>> = {
  kestro: open_app,
  'kestro: its reactive core alone': only_core,
};

const first = 'first evaluation of 10,000 element properties';
const again = 'the same after one change that 2,500 of them read';
const bench: Bench = { [first]: {}, [again]: {} };

for (const [name, open] of Object.entries(contestants)) {
  Object.assign(bench[first] as object, {
    [name]: async () => {
      let best = Number.POSITIVE_INFINITY;
      // An app can be evaluated for the first time only once, so each round opens another, outside
      // the clock. The contestant therefore keeps the time itself and gives the fewest
      // milliseconds as its figure.
      for (let round = 0; round < 30; round++) {
        const { draw } = await open();
        const start = performance.now();
        draw();
        best = Math.min(best, performance.now() - start);
      }
      return { figure: String(best) };
    },
  });
  Object.assign(bench[again] as object, {
    [name]: async () => {
      const { box, draw } = await open();
      draw();
      let value = 0;
      return () => {
        // The number grows with each run, so each write brings a value the box did not hold.
        box(++value);
        settle();
      };
    },
  });
}
export default bench;
