/*
 * Checks with two tables what a tap does to a selection and how many columns fit into 350 points.
 */
import { expect, test } from 'vitest';
import { select } from './SelectableList';
import { count_columns } from './ShortList';

// With two of two selected, a tap on a third cell changes nothing. A range without a maximum takes
// no cell at all.
test.each([
  [[3], 3, { select_type: 'single' }, []],
  [[3], 3, { select_type: 'single', mandatory: true }, [3]],
  [[3], 1, { select_type: 'single' }, [1]],
  [[1, 3], 4, { multi_select_type: 'exact', exact_selection: 2 }, [1, 3]],
  [[1, 3], 3, { multi_select_type: 'exact', exact_selection: 2 }, [1]],
  [[3], 1, { multi_select_type: 'unlimited' }, [3, 1]],
  [[], 1, { multi_select_type: 'range' }, []],
])('of %j a tap on %i with %j leaves %j', (selected, position, rules, expected) => {
  expect(select(selected, position, rules)).toEqual(expected);
});

// Results are whole and lie from 1 to 100: 350 / 100 = 3.5 makes 3, and no width makes 100.
test.each([
  [undefined, 100, 3],
  [undefined, '25%', 4],
  [undefined, 0, 100],
  [0, 100, 1],
  [2.5, 100, 2],
  [1e9, 100, 100],
])('%s columns of cells with %s make %i in 350 points', (columns, cell_width, expected) => {
  expect(count_columns({ columns, cell_width }, 350)).toBe(expected);
});
