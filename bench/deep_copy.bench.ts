/*
 * Times deep_copy against structuredClone and a round trip through JSON text. The same tree of
 * elements, at three depths, is given to each of them, and copying() turns a depth into one row
 * with all contestants.
 */
import { deep_copy } from '@/u/shared/k_object';

/** An element as app definitions hold it, with five children in each of the levels below. */
function element(levels: number, id = 'bTGYf'): object {
  // A child's id is its parent's with a digit added, so ids stay unique. Three levels give 1 + 5 +
  // 25 + 125 = 156 elements.
  const children = levels ? Array.from({ length: 5 }, (_, at) => `${id}${at}`) : [];
  return {
    type: 'Group',
    id,
    name: `Group ${id}`,
    properties: {
      left: 16,
      top: 44.5,
      visible: true,
      style: null,
      text: {
        type: 'TextExpression',
        entries: {
          0: 'Hello ',
          1: { type: 'GetElement', next: { type: 'Message', name: 'get_data' } },
        },
      },
      choices: ['one', 'two', 'three'],
    },
    elements: Object.fromEntries(children.map((child) => [child, element(levels - 1, child)])),
  };
}

const copies: Record<string, (value: object) => unknown> = {
  kestro: (value) => deep_copy({}, value),
  structuredClone,
  'JSON text': (value) => JSON.parse(JSON.stringify(value)),
};

const copying = (levels: number) =>
  Object.fromEntries(
    Object.entries(copies).map(([name, copy]) => [
      name,
      () => {
        // The tree is built once, outside the timed function, so only the copying counts.
        const value = element(levels);
        return () => copy(value);
      },
    ]),
  );

export default {
  'a copy of one element': copying(0),
  'a copy of a view of 156 elements': copying(3),
  'a copy of an app definition of 6 MB': copying(6),
};
