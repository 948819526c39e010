/*
 * Checks how with_edits lays what authors have edited over a changed file, given the state before
 * both changes, the authors' state and the file's present one. The first table compares whole
 * results for settings, expressions, lists and elements that either side has moved, changed or
 * deleted. The second follows workflow steps whose numbered ids shift when the file adds, removes
 * or reorders some.
 */
import { expect, test } from 'vitest';
import { with_edits } from './merged_edits.ts';

const text = (words: string) => ({ '%x': 'TextExpression', '%e': { 0: words } });
/**
 * The id is the same wherever the button is put, so a button in another group still counts as the
 * same element that has moved.
 */
const button = (properties: object, more = {}) => ({
  id: 'b',
  '%x': 'Button',
  '%p': properties,
  ...more,
});
/**
 * The type is made from the id, so steps with different ids never do the same, and step('a') is
 * recognisable at any position.
 */
const step = (id: string) => ({ id, '%x': `New ${id}` });
const view = (...inside: object[]) => ({
  v: { id: 'v', '%x': 'View', ...Object.assign({}, ...inside) },
});
/**
 * Without `b` the key is left out, not set to undefined: an empty group is one that has no such
 * element.
 */
const group = (id: string, b?: object) => ({ [id]: { id, '%x': 'Group', ...(b && { b }) } });
/**
 * The author turns w from 1 to 2 and the file adds h: 3. A result with w: 2 and h: 3 therefore has
 * both changes, and one with w: 1 and h: 3 only the file's.
 */
const [first, other, newer] = [{ w: 1 }, { w: 2 }, { w: 1, h: 3 }].map((own) => button(own));

// Where only one side has changed a value, that change is kept; where both have, the author's
// wins, as 2 does over 3 in the second row. Expressions and lists such as `states` are taken
// whole, because mixing their parts would make something that nobody wrote.
test.each<[string, before: unknown, edited: unknown, now: unknown, made: unknown]>([
  [
    'what only the file has changed',
    { a: 1, b: 1 },
    { a: 2, b: 1 },
    { a: 1, b: 3 },
    { a: 2, b: 3 },
  ],
  ['what both have changed', { a: 1 }, { a: 2 }, { a: 3 }, { a: 2 }],
  ['what the author has deleted', { a: { b: 1 } }, {}, { a: { b: 2 } }, {}],
  ['what the file lacks', { a: { b: 1, c: 1 } }, { a: { b: 2, c: 1 } }, {}, { a: { b: 2, c: 1 } }],
  [
    'an expression, whose halves mean nothing',
    button({ t: text('a'), w: 1 }),
    button({ t: text('b'), w: 1 }),
    button({ t: { '%x': 'Search' }, w: 2 }, { name: 'New' }),
    button({ t: text('b'), w: 2 }, { name: 'New' }),
  ],
  [
    'the steps of a workflow',
    { actions: { 0: step('a') } },
    { actions: { 0: step('a'), 1: step('mine') } },
    { actions: { 0: step('theirs'), 1: step('a') } },
    { actions: { 0: step('theirs'), 1: step('a'), 2: step('mine') } },
  ],
  [
    'a list, whose entries have only their positions',
    { states: { 0: { when: 'full', colour: 'red' } } },
    { states: { 0: { when: 'full', colour: 'blue' } } },
    { states: { 0: { when: 'empty', colour: 'red' }, 1: { when: 'full', colour: 'red' } } },
    { states: { 0: { when: 'full', colour: 'blue' } } },
  ],
  [
    'an element that the file has moved',
    view({ b: first }),
    view({ b: other }),
    view(group('new', newer)),
    view(group('new', button({ w: 2, h: 3 }))),
  ],
  [
    'an element that both have moved',
    view({ b: first }, group('mine')),
    view(group('mine', first)),
    view(group('mine'), group('new', newer)),
    view(group('mine', newer), group('new')),
  ],
  [
    'an element that the author has thrown away, and the file has moved',
    view({ b: first }),
    view(),
    view(group('new', newer)),
    view(group('new')),
  ],
  [
    'an element that the author has moved, and the file has changed',
    view({ b: first }, group('mine')),
    view(group('mine', first)),
    view({ b: newer }, group('mine')),
    view(group('mine', newer)),
  ],
  [
    'an element of a group that the file has moved, and no longer has it',
    view(group('old', first)),
    view(group('old', other)),
    view({ new: { ...group('new').new, old: group('old').old }, b: first }),
    view({ new: { ...group('new').new, old: group('old').old }, b: other }),
  ],
  [
    'an element of a group that the file has dissolved',
    view(group('old', first)),
    view(group('old', other)),
    view({ b: first }),
    view({ b: other }),
  ],
  [
    'an element whose id another has, too',
    { ...view({ b: first }), ...group('w', first) },
    { ...view({ b: other }), ...group('w', first) },
    { ...view({ b: first }), ...group('w', newer) },
    { ...view({ b: other }), ...group('w', newer) },
  ],
  [
    'an element that is called as the steps of workflows are',
    view({ actions: first }),
    view({ actions: other }),
    view({ actions: newer }),
    view({ actions: button({ w: 2, h: 3 }) }),
  ],
  [
    'an element of a page whose id the file has changed',
    { home: { id: 'old', '%x': 'Page' } },
    { home: { id: 'old', '%x': 'Page', b: first } },
    { home: { id: 'new', '%x': 'Page' } },
    { home: { id: 'old', '%x': 'Page', b: first }, new: { id: 'new', '%x': 'Page' } },
  ],
])('an edit stays on top of a changed file: %s', (_, before, edited, now, made) => {
  expect(with_edits(before, edited, now)).toEqual(made);
});

/** As files write them: by numbers. */
const numbered = (...types: string[]) => ({
  actions: { ...types.map((type, at) => ({ id: `step_${at + 1}`, '%x': type[0], '%p': type })) },
});

// Both sides start from a and b. The first letter is a step's type and the whole word its
// properties, so "a!" is step a after an edit. In the first row the file's new c takes step_1 and
// a becomes step_2, yet the edit has to land on a and not on c.
test.each<[string, edited: string[], now: string[], made: string[]]>([
  ['adds one before it', ['a!', 'b'], ['c', 'a', 'b'], ['c', 'a!', 'b']],
  ['adds one that has its number', ['a', 'b', 'mine'], ['a', 'b', 'c'], ['a', 'b', 'mine', 'c']],
  ['gives its number to another', ['a', 'b', 'mine'], ['c', 'a', 'b'], ['c', 'a', 'b', 'mine']],
  ['has taken it over', ['a', 'mine', 'b'], ['c', 'a', 'mine', 'b'], ['c', 'a', 'mine', 'b']],
  ['removes one before it', ['a', 'b!'], ['b'], ['b!']],
  ['removes it', ['a!', 'b'], ['b'], ['b']],
  ['has another in its place', ['a!', 'b'], ['c', 'b'], ['c', 'b']],
  ['turns them round', ['a!', 'b'], ['b', 'a'], ['b', 'a!']],
])('an edited step stays itself when the file %s', (_, edited, now, made) => {
  const { actions } = with_edits(numbered('a', 'b'), numbered(...edited), numbered(...now)) as {
    actions: Record<string, Record<string, string>>;
  };
  // Keys that are whole numbers come in ascending order, so these are the steps by position.
  const steps = Object.values(actions);
  expect(steps.map((step) => step['%p'])).toEqual(made);
  // Each type has to be the first letter of its word, "m" for "mine": properties must not end up
  // on a step of another type. The ids aren't compared, as they may change.
  expect(steps.map((step) => step['%x'])).toEqual(made.map(([type]) => type));
});
