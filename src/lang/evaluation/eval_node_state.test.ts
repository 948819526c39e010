import { afterEach, expect, test, vi } from 'vitest';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.resetModules();
});

test('nested evaluations see their own node, later work the one that it began under', async () => {
  vi.stubGlobal('window', {});
  const state = await import('./eval_node_state');
  const seen = () => state.get_current_eval_node();
  const make = vi.fn(() => 'made when asked for');
  const later = state.with_eval_node(make, () => {
    expect(() =>
      state.with_eval_node('inner', () => {
        throw new Error(seen());
      }),
    ).toThrow('inner');
    expect(make).not.toHaveBeenCalled();
    expect([seen(), seen()]).toEqual(['made when asked for', 'made when asked for']);
    expect(make).toHaveBeenCalledTimes(1);
    return state.create_with_original_eval_node();
  });
  expect(seen()).toBeNull();
  expect(later(seen)).toBe('made when asked for');
});

test('the server keeps no node', async () => {
  vi.stubGlobal('window', undefined);
  const { get_current_eval_node, with_eval_node } = await import('./eval_node_state');
  expect(with_eval_node('node', get_current_eval_node)).toBeNull();
});
