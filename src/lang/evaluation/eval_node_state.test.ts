/*
 * Tests the node kept during evaluations: nesting, restoring after an error, late creation and
 * work that runs afterwards. The module is imported inside each test, once `window` is stubbed.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { AppNode } from '@/lang/nodes';

// Dropping the loaded modules gives the next test a fresh `current`.
afterEach(() => {
  vi.unstubAllGlobals();
  vi.resetModules();
});

const node = (name: string) => ({ name }) as unknown as AppNode;

test('nested evaluations see their own node, later work the one that it began under', async () => {
  vi.stubGlobal('window', {});
  const { with_eval_node, ...state } = await import('./eval_node_state');
  const seen = () => state.get_current_eval_node();
  const outer = node('outer');
  const make_outer = vi.fn(() => outer);
  const later = with_eval_node(make_outer, () => {
    const failing = () => {
      expect(seen()).toEqual(node('inner'));
      throw new Error('inner');
    };
    expect(() => with_eval_node(node('inner'), failing)).toThrow('inner');
    // The inner evaluation asked for its own node, so the outer one has not been made yet.
    expect(make_outer).not.toHaveBeenCalled();
    expect([seen(), seen()]).toEqual([outer, outer]);
    expect(make_outer).toHaveBeenCalledTimes(1);
    return state.create_with_original_eval_node();
  });
  expect(seen()).toBeNull();
  // The outer evaluation is over, yet its node is back for this call.
  expect(later(seen)).toBe(outer);
});

test('the server keeps no node', async () => {
  vi.stubGlobal('window', undefined);
  const { get_current_eval_node, with_eval_node } = await import('./eval_node_state');
  expect(with_eval_node(node('any'), get_current_eval_node)).toBeNull();
});
