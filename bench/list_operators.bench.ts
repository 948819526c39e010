/*
 * Compares three list operators of the runtime with plain JavaScript on the same numbers. open()
 * sets up a world around an in-memory database and hands back what the runtime sides need. Each of
 * them builds its expressions once and returns a function that evaluates them, so building stays
 * out of the repeated work. Expressions reach their lists by name through the Given source, which
 * looks them up in one shared record whenever it is asked.
 */
import type { AuthorValue } from '@/lang/contracts/values';
import type { Bench } from './bench.ts';

/**
 * 7919 shares no factor with 10,000, so the formula below gives each number from 0 to 9,999 once:
 * 0, 7919, 5838 and so on. Another count needs the same check.
 */
const COUNT = 10_000;
const TAPS = 1000;
/** The same each time, and in no order. */
const numbers = Array.from({ length: COUNT }, (_, index) => (index * 7919) % COUNT);
/**
 * Taken from numbers itself, so each one is found and the plain search cannot stop early.
 */
const some = numbers.slice(0, 300);

async function open() {
  // The globals must be there before the runtime's modules load. Static imports would run first,
  // so the modules are imported inside the function.
  Object.assign(globalThis, { window: globalThis, isNativeRuntime: true });
  const { open_world, source } = await import('../test/world.ts');
  const { MemoryDB } = await import('../test/memory_db.ts');
  const { shrink_object } = await import('@/lang/json/shrinks');
  const { evaluate } = await import('@/lang/evaluation/evaluator');
  const { base } = await import('@/runtime_versions/base');
  const db = new MemoryDB();
  const given: Record<string, AuthorValue> = {
    numbers: db.static_list('number', numbers),
    some: db.static_list('number', some),
    state: db.static_list('number', []),
  };
  open_world({
    sources: {
      Given: source('list.number', ({ name }) => given[name], { field_names: { name: {} } }),
    },
    lib: { db_instance: () => db, rv: () => base },
  });
  const the = (name: string, operator: object) =>
    shrink_object({
      type: 'Given',
      properties: { name },
      next: { type: 'Message', ...operator },
    });
  return { given, evaluate, shrink_object, the };
}

/**
 * Twice the number must exceed 10,000: 5,000 fails and 5,001 passes.
 */
const is_large = {
  type: 'InjectedValue',
  next: {
    type: 'Message',
    name: 'times',
    args: 2,
    next: { type: 'Message', name: 'greater_than', args: COUNT },
  },
};

const filtering = {
  async kestro() {
    const { evaluate, the } = await open();
    const constraints = { 0: { key: '_advanced_search_constraint', value: is_large } };
    const filtered = the('numbers', { name: 'filtered', properties: { constraints } });
    return () => evaluate(filtered, {})[0].all();
  },
  async 'the expression alone, as often'() {
    const { evaluate, shrink_object } = await open();
    const expression = shrink_object(is_large);
    return () =>
      numbers.filter((number) => {
        const datasources = {
          injected_value: () => number,
          injected_value_ktype: () => 'number',
        };
        return evaluate(expression, { datasources })[0];
      });
  },
};

const containing = {
  async kestro() {
    const { evaluate, the } = await open();
    const args = { type: 'Given', properties: { name: 'some' } };
    const contains = the('numbers', { name: 'contains_list', args });
    return () => evaluate(contains, {})[0];
  },
  'a plain Set': () => () => {
    const known = new Set(numbers);
    return some.every((number) => known.has(number));
  },
};

const collecting = {
  async kestro() {
    const { given, evaluate, the } = await open();
    const steps = numbers
      .slice(0, TAPS)
      .map((args) => the('state', { name: 'plus_element', args }));
    const empty = given.state;
    return () => {
      // Each step reads given.state through the source, so a result must be stored before the next
      // step. Going back to the empty list keeps the rounds equal.
      given.state = empty;
      for (const step of steps) given.state = evaluate(step, {})[0];
      return given.state.all();
    };
  },
  'a plain array': () => () => {
    let state: number[] = [];
    for (const number of numbers.slice(0, TAPS)) state = [...new Set([...state, number])];
    return state;
  },
};

export default {
  '10,000 numbers:filtered by an expression': filtering,
  '10,000 numbers contains list of 300': containing,
  "1,000 taps of a state's list:plus item": collecting,
} satisfies Bench;
