import { expect, test } from 'vitest';
import { meets_all } from './search.ts';

const many = Array.from({ length: 10_000 }, (_, at) => `word${at}`);

test.each([
  ['in', many],
  ['text contains', many.join(' ')],
  ['prefix_search', many.join(' ')],
])('"%s" reads what it compares with once, not for each thing', (constraint_type, value) => {
  /** In microseconds of the processor. */
  const cost = (searches: number, things: number) => {
    const begin = process.cpuUsage();
    for (let search = 0; search < searches; search++) {
      const meets = meets_all([{ key: 'name', constraint_type, value }]);
      for (let at = 0; at < things; at++) meets({ name: `a name ${at}` });
    }
    const { user, system } = process.cpuUsage(begin);
    return user + system;
  };
  cost(20, 1);
  expect(cost(1, 2000)).toBeLessThan(cost(40, 1));
});
