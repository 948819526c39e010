/*
 * Checks on an Input element what a debugger gets to see: whether conditions hold, how a
 * property's value is displayed, and how an expression is split into parts. Each case opens a view
 * with that single element. The condition cases pass its definition, so values are read
 * statically, while the evaluateProperty cases pass the shown instance as owner.
 */
import '@/mobile/prelude';
import { expect, test } from 'vitest';
import '@/core/core_elements';
import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';
import type { EvalContext } from '@/lang/contracts/context';
import type { EditorField } from '@/lang/contracts/fields';
import { make_partial_expression_evaluator } from '@/lang/expressions';
import { text, value } from '../../../example/app/stored_forms';
import { open_view } from '../../../test/world';
import { evaluate_condition } from './evaluate_condition';
import { evaluateProperty, getExpression } from './property_utils';

const open = (properties: object) => {
  const definitions = { 'Element:Input': registered_elements.Input };
  const [shown] = open_view({ it: { type: 'Input', properties } }, { definitions }).children;
  if (!shown) throw new Error('no element');
  return shown;
};

// In the last row the icon passes, but the string 'no' is not the boolean false, so the list as a
// whole fails.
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

/**
 * Nothing follows is_hovered, and only this form is taken for a plain hover test in a condition.
 */
const hovers = value('ThisElement', {}, { name: 'is_hovered' });
/**
 * A value outside this set, such as 'date', is shown as it is.
 */
const formats = [{ value: 'email', display: 'E-mail' }];

// An unset checkbox falls back to false and is displayed as 'no'.
test.each<[EditorField, object, object]>([
  [
    { name: 'content' },
    { content: text('a', value('ArbitraryText', { arbitrary_text: 'b' })) },
    { val: 'ab' },
  ],
  [{ name: 'placeholder' }, {}, { val: 'Type here...', is_static: true }],
  [{ name: 'disabled', editor: 'Checkbox' }, {}, { val: 'no' }],
  [
    { name: 'disabled', editor: 'Checkbox' },
    { disabled: hovers },
    { val: 'yes', is_static: false },
  ],
  [{ name: 'content_format', set: formats }, { content_format: 'email' }, { val: 'E-mail' }],
  [{ name: 'content_format', set: formats }, { content_format: 'date' }, { val: 'date' }],
  [{ name: 'content', condition: 'mandatory' }, { content: 'a' }, { condition_eval: false }],
  // Nobody hovers while he looks at the debugger.
  [{ name: 'condition' }, { condition: hovers }, { prop_val: false }],
])('a debugger shows %j of %j as %j', async (prop_obj, properties, shown) => {
  const owner = open(properties);
  // The element really counts as hovered here: the row for disabled gives 'yes', while the one for
  // condition must still give false.
  owner.state('is_hovered', true);
  const partial = make_partial_expression_evaluator({ element: owner } as EvalContext);
  const prop_node = owner.element.property(prop_obj.name);
  // Compares only the keys that the row names, so other results may be present.
  expect(await evaluateProperty({ prop_node, prop_obj, owner, partial })).toMatchObject(shown);
});

test('an expression is told part by part', () => {
  const { element } = open({
    content: text('a\nb', value('ArbitraryText', { arbitrary_text: 'c' })),
  });
  // The text's entries are flattened into one list, and its first part is the literal, whose line
  // break becomes two spaces.
  const [first] = getExpression({ node: element.property('content') });
  expect(first?.display).toBe('a  b');
});
