import '@/mobile/prelude';
import { expect, test } from 'vitest';
import { text, value } from '../../../example/app/stored_forms';
import { open_view } from '../../../test/world';
import { evaluate_condition } from './evaluate_condition';
import { evaluateProperty, getExpression } from './property_utils';

const open = (properties: object) => {
  const [shown] = open_view({ it: { type: 'Text', properties } }).children;
  if (!shown) throw new Error('no element');
  return shown;
};

test.each<[string | string[], object, boolean]>([
  ['show_icon', { show_icon: 'none' }, false],
  ['show_icon', { show_icon: 'heart' }, true],
  ['icon_placement is left', { icon_placement: 'left' }, true],
  ['disabled is false', { disabled: false }, true],
  ['disabled is true', { disabled: true }, false],
  [['show_icon', 'disabled is false'], { show_icon: 'heart', disabled: 'no' }, false],
])('the condition %j of a field with %j is %s', (condition, properties, holds) => {
  expect(evaluate_condition(condition, open(properties).element)).toBe(holds);
});

test('an expression is told part by part, and a property with its value', async () => {
  const instance = open({ text: text('a\nb', value('ArbitraryText', { text: 'c' })) });
  const node = instance.element.property('text');
  expect(getExpression({ node })[0]?.display).toBe('a  b');
  const evaluated = await evaluateProperty({
    prop_node: node,
    prop_obj: { name: 'text', condition: 'text' },
    owner: instance,
    partial: () => ['a b c', 'text'],
  });
  expect(evaluated).toMatchObject({ val: 'a b c', condition_eval: true, is_static: false });
  const checkbox = { name: 'text', editor: 'Checkbox', default: true };
  const empty = await evaluateProperty({
    prop_node: node,
    prop_obj: checkbox,
    partial: () => [null, 'text'],
  });
  expect(empty?.condition_eval).toBeUndefined();
});
