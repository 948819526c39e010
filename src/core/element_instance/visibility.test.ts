/*
 * Checks how hiding, showing and animating spread through a tree of elements. Each test opens a
 * view from plain definitions, takes instances out of it and changes one of them, then looks at
 * what became of the others. Reactive readers run again later, so what they saw is awaited by
 * polling, while the state of the tree itself is read at once.
 */
import { expect, test, vi } from 'vitest';
import { open_view } from '../../../test/world';

// Vitest runs a hoisted block before the imports, so these globals exist when the modules load; a
// plain statement here would come after them.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import type { GenericElement } from '@/lang/elements/GenericElement';
import { autorun } from '@/u/shared/async/autorun';
import type { ElementInstance } from '.';

const nested = { outer: { elements: { inner: { elements: { text: { type: 'Text' } } } } } };

/** The elements of the view down to the deepest. */
function chain(top: ElementInstance): ElementInstance[] {
  // Follows the first child alone, so siblings in a definition never appear in the result.
  const [child] = top.children;
  return child ? [child, ...chain(child)] : [];
}
/**
 * A cast for destructuring, not a promise: in a tree less deep, the names beyond its depth would
 * be undefined though typed as instances.
 */
type Three = [ElementInstance, ElementInstance, ElementInstance];

test('hiding a group reaches what lies in it, and whoever reads or waits for it', async () => {
  const [outer, inner, text] = chain(open_view(nested)) as Three;
  const seen: boolean[] = [];
  const waited = vi.fn();
  // Asked first, before anything around it was: that is worked out on the way.
  autorun(() => void seen.push(text.is_visible()));
  expect(seen).toEqual([true]);
  expect(outer._has_become_visible.is_turned()).toBe(true);

  outer.workflow_hide();
  text.wait_for_visible_lite(waited);
  await expect.poll(() => seen).toEqual([true, false]);
  // Only outer lost its wish to be shown, so inner keeps its own while counting as hidden. The
  // callback is held back because text was already hidden when it was handed over.
  expect([inner.is_visible(), inner.is_visible_me(), waited.mock.calls]).toEqual([false, true, []]);

  outer.workflow_show();
  await expect.poll(() => seen).toEqual([true, false, true]);
  outer.workflow_hide();
  outer.workflow_show();
  // The waiting callbacks are taken off the instance before they run, so the second showing finds
  // none left to call.
  expect(waited).toHaveBeenCalledOnce();
  expect(outer._has_been_hidden).toBe(false);
});

test('a callback that fails keeps neither the others nor what lies below from showing', () => {
  const [outer, , text] = chain(open_view(nested)) as Three;
  outer.do_hide();
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const waited = vi.fn();
  // Registered first, so that its error comes before the second callback and before the children
  // are updated; each callback is caught by itself, and the walk down still happens.
  outer.wait_for_visible_lite(() => {
    throw new Error('from a plugin');
  });
  outer.wait_for_visible_lite(waited);
  outer.do_show();
  expect([text.is_visible(), waited.mock.calls.length]).toEqual([true, 1]);
  log.mockRestore();
});

test('what stands apart from its container follows only its own wish', () => {
  const Floating = { field_names: {}, goes_on_document: true };
  const elements = { group: { elements: { bar: { type: 'Floating' } } } };
  const definitions = { 'Element:Floating': Floating };
  const [group, bar] = chain(open_view(elements, { definitions })) as Three;
  expect(bar.is_visible()).toBe(true);
  group.do_hide();
  // A hidden parent would make the bar hidden too, were it not for the exception for elements that
  // aren't added to their container.
  expect([group.is_visible(), bar.is_visible()]).toEqual([false, true]);
  bar.do_hide();
  expect(bar.is_visible()).toBe(false);
});

test('a cell is hidden with its column', () => {
  const part = { field_names: {}, can_have_children: true };
  const definitions = {
    'Element:TableMainAxis': part,
    'Element:TableCrossAxis': part,
    'Element:TableCell': part,
  };
  const cell = { type: 'TableCell', properties: { cell_main_axis_id: 'column' } };
  const elements = {
    column: { type: 'TableMainAxis' },
    row: { type: 'TableCrossAxis', elements: { cell } },
  };
  const [column, row] = open_view(elements, { definitions }).children as Three;
  expect([column.is_visible(), row.children[0]?.is_visible()]).toEqual([true, true]);
  column.do_hide();
  // The field is read directly, because is_visible() would compute it anew and hide whether the
  // column had passed its change on. The row, which is the cell's parent, stays visible.
  expect([row.is_visible(), row.children[0]?._is_visible]).toEqual([true, false]);
});

test('a type shows its elements in its own way, and hides them from the start', () => {
  const do_show = vi.fn();
  const Sheet = { field_names: {}, do_show, is_visible_on_page_load: (_: GenericElement) => false };
  const definitions = { 'Element:Sheet': Sheet };
  const [sheet] = chain(open_view({ sheet: { type: 'Sheet' } }, { definitions })) as Three;
  sheet.workflow_show({ action: 'ShowElement' });
  expect(do_show.mock.calls).toEqual([[sheet]]);
  // The mock changes nothing, so the sheet keeps the hidden state it began with.
  expect(sheet.is_visible()).toBe(false);
});

test('whoever is asked whether it is visible, while that is worked out, says so', () => {
  const [outer] = chain(open_view(nested)) as Three;
  outer.evaluating_visibility = true;
  expect(() => outer.is_visible()).toThrow(
    'Recursion when evaluating visibility on element "Group"',
  );
});

test('an element animates while what holds it does', async () => {
  const [outer, , text] = chain(open_view(nested)) as Three;
  const seen: boolean[] = [];
  autorun(() => void seen.push(text.is_animating()));
  outer.set_animating(true);
  outer.do_hide();
  // While it animates, a hidden element doesn't collapse yet; that comes once the animation ends,
  // as the last expectation shows.
  expect([outer.should_collapse(), text.is_animating(true)]).toEqual([false, true]);
  await expect.poll(() => seen).toEqual([false, true]);
  outer.set_animating(false);
  expect([outer.should_collapse(), text.is_animating(true)]).toEqual([true, false]);
});
