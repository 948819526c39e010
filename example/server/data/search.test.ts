import { expect, test } from 'vitest';
import { meets_all } from './search.ts';

const many = Array.from({ length: 10_000 }, (_, at) => `word${at}`);

test.each([
  ['in', many],
  ['text contains', many.join(' ')],
  ['prefix_search', many.join(' ')],
])('"%s" reads what it compares with once, not for each thing', (constraint_type, value) => {
  /** In microseconds of the processor. */
  const cost = (things: number) => {
    const begin = process.cpuUsage();
    const meets = meets_all([{ key: 'name', constraint_type, value }]);
    for (let at = 0; at < things; at++) meets({ name: `a name ${at}` });
    return process.cpuUsage(begin).user;
  };
  cost(1);
  expect(cost(1000)).toBeLessThan(100 * cost(1));
});
