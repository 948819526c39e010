/*
 * Checks the short key form in which definitions are stored: single keys, dotted paths, the table
 * S itself and whole trees. Most cases convert in both directions, since a key that did not come
 * back would be lost from a stored definition.
 */
import { describe, expect, test, vi } from 'vitest';
import { register_logger } from '@/logger';
import {
  expand,
  expand_object,
  expand_path,
  S,
  shrink,
  shrink_again,
  shrink_object,
  shrink_path,
} from './shrinks';

test.each([
  ['display', '%d'],
  ['%d', '%%d'],
  ['%zz', '%%zz'],
  ['id', 'id'],
  ['d', 'd'],
  ['constructor', 'constructor'],
  [7, 7],
])('%s is stored as %s', (long, stored) => {
  expect(shrink(long)).toBe(stored);
  expect(expand(stored)).toBe(long);
});

// An unknown code just loses its '%', so this reading can't be undone: 'zz' would be stored as
// 'zz'.
test('a code of a later version reads as it is written', () => {
  expect(expand('%zz')).toBe('zz');
});

// Plain shrink would turn '%d' into '%%d' here.
test('shrinking again leaves stored keys alone', () => {
  expect(['display', '%d', 'other'].map(shrink_again)).toEqual(['%d', '%d', 'other']);
});

test('paths', () => {
  expect(shrink_path('properties.font_size.0')).toBe('%p.%fs.0');
  expect(expand_path('%p.%fs.0')).toBe('properties.font_size.0');
});

test('the keys for direct reads', () => {
  expect([S.type, S.properties, S.actions, S.value_id]).toEqual([
    '%x',
    '%p',
    'actions',
    'value_id',
  ]);
  const stored = Object.values(S);
  // The 141 codes and the six names kept as they are make 147, so no two long names share a stored
  // key. With a shared one, expand would know just the later name.
  expect(new Set(stored).size).toBe(147);
  expect(stored.filter((key) => key.startsWith('%'))).toHaveLength(141);
  expect(stored.filter((key) => key !== key.toLowerCase())).toEqual([]);
});

describe('whole trees', () => {
  test('only keys change, and all come back', () => {
    const tree = { properties: { font_size: 12, '%raw': [{ type: 'type' }, null] } };
    const stored = { '%p': { '%fs': 12, '%%raw': [{ '%x': 'type' }, null] } };
    expect(shrink_object(tree)).toEqual(stored);
    expect(expand_object(stored)).toEqual(tree);
  });

  test('a key that means something to the engine is a key like others', () => {
    // JSON.parse makes "__proto__" an own key, where an object literal would set the prototype
    // instead.
    const tree = JSON.parse('{"__proto__": {"type": "x"}}');
    expect(JSON.stringify(shrink_object(tree))).toBe('{"__proto__":{"%x":"x"}}');
  });

  test('an object of a class is reported and stored as a record', () => {
    const log = vi.fn();
    register_logger({ log });
    class Thing {
      type = 'x';
    }
    // The outer record passes unreported, hence exactly one warning.
    expect(shrink_object({ thing: new Thing() })).toEqual({ thing: { '%x': 'x' } });
    expect(log).toHaveBeenCalledExactlyOnceWith(
      'warn',
      'Shrinking a non-simple object',
      expect.objectContaining({ type: 'Thing' }),
    );
  });
});
