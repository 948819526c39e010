/*
 * Runs one node through a sequence of added and removed outlines and reads the resulting
 * box-shadow after the steps. The steps build on each other, so their order matters.
 */
import { expect, test } from 'vitest';
import { MockCanvas } from '@/core/core_elements/components/mock_canvas';
import { add_outline, get_default_shadow, remove_outline } from './outline_stack';
import { OutlinePriority } from './shadows';

test('of the shadows on a node the one of the highest priority shows, and of equals the first', () => {
  const node = new MockCanvas();
  const shown = () => node[0].style['box-shadow'];
  const { Lowest, High } = OutlinePriority;
  add_outline(node, 'default', Lowest, 2, 2, 4, 0, '#AAAAAA');
  expect(shown()).toBe('2px 2px 4px 0px #AAAAAA ');
  add_outline(node, 'chosen', High, 0, 0, 0, 3, 'blue');
  add_outline(node, 'hovered', High, 0, 0, 0, 1, 'red');
  // Blue and red share priority High; red came later and does not displace its equal.
  expect(shown()).toBe('0px 0px 0px 3px blue ');
  // Given anew, it goes behind its equals.
  add_outline(node, 'chosen', High, 0, 0, 0, 3, 'green');
  // The stack is now default, hovered, chosen, so red is the first of the two at High.
  expect(shown()).toBe('0px 0px 0px 1px red ');
  remove_outline(node, 'hovered');
  remove_outline(node, 'chosen');
  expect(shown()).toBe('2px 2px 4px 0px #AAAAAA ');
  expect(get_default_shadow(node)).toMatchObject({ blur: 4, color: '#AAAAAA' });
  remove_outline(node, 'default');
  expect(shown()).toBe('none');
  expect(() => get_default_shadow(null)).toThrow('called get_default_shadow without a div');
});
