/*
 * Puts one group inside another in a real test view and checks the styles that the native runtime
 * would give them. `open` builds the pair from a few properties, a style function reads its answer
 * from one of the elements, and `told` brings that answer into plain JSON for comparison. The
 * tables cover placement in a parent, borders and backgrounds. Expected objects are partial, so a
 * case names just the members it is about.
 */
import { expect, test, vi } from 'vitest';
import { open_view } from '../../../test/world';

// Hoisted code runs before the imports are evaluated, so a module that looks at the flag while it
// loads already finds it set. As a plain statement it would run after them.
vi.hoisted(() => Object.assign(globalThis, { isNativeRuntime: true }));

import '@/core/core_elements';
import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';
import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { autorun } from '@/u/shared/async/autorun';
import { get_background_layer, getBackgroundStyle } from './backgrounds';
import { getBorderRadiusAdjustments, getBorderStyle } from './borders';
import { getContainerStyle, getElementLayoutStyle } from './layoutHooks';
import type { Style } from './rules';

const definitions = {
  'Element:Page': registered_elements.Page,
  'Element:Group': registered_elements.Group,
};
const lib = {
  kestro_version: () => 30,
  appname: () => 'shelf',
  location: { protocol: () => 'https:' },
};

/** One group in another, which stands directly on a view that stacks its elements. */
function open(parent: AuthorValue, child: AuthorValue = {}): [ElementInstance, ElementInstance] {
  // The child's own properties are spread later and win over these sizes. Where a case leaves them
  // alone they show up in the result, as in the first placement case: 40px becomes `width: 40` and
  // 30px becomes `height: 30`.
  const sizes = { min_width_css: '40px', min_height_css: '30px' };
  const elements = { inner: { properties: { ...sizes, ...child } } };
  // A column is the default here. `parent` is spread after it, so a case can ask for a row or a
  // fixed layout instead.
  const view = open_view(
    { outer: { properties: { container_layout: 'column', ...parent }, elements } },
    { definitions, lib },
  );
  const [outer] = view.children as [ElementInstance];
  return [outer, outer.children[0] as ElementInstance];
}

/** As a view takes it. */
function told(get: (instance: ElementInstance) => unknown, instance: ElementInstance): AuthorValue {
  // Filled by the first run of the autorun, which has to happen synchronously because the value is
  // read straight after it.
  let found: unknown;
  autorun(() => {
    found = get(instance);
  });
  // The round trip through JSON drops members that are undefined and writes -0 as 0, so neither
  // can upset a comparison. No answer at all becomes null, which the background cases rely on.
  return JSON.parse(JSON.stringify(found ?? null));
}

// Each row holds the parent's properties, the child's and the expected part of the child's style.
// The width of 238 comes from a parent 300 wide: 300 less paddings of 20 + 20, borders of 1 + 1
// and margins of 10 + 10. Whole points show in the limits, where 12.5px gives 12, while a share
// such as 80% stays a string.
test.each<[string, AuthorValue, AuthorValue, Style]>([
  [
    'along a row it grows from its least width',
    { container_layout: 'row' },
    { single_height: true },
    { width: 40, flexGrow: 1, height: 30, alignSelf: 'flex-start' },
  ],
  [
    'stretched across a row its height follows',
    { container_layout: 'row' },
    { vert_alignment: 'stretch' },
    { height: 'auto', alignSelf: 'stretch' },
  ],
  [
    'down a column it takes the whole width',
    {},
    {},
    { alignSelf: 'stretch', width: 'auto', flexGrow: 1 },
  ],
  [
    'in the middle of a column, too',
    {},
    { horiz_alignment: 'center' },
    { width: '100%', alignSelf: 'center' },
  ],
  [
    'less its margins and the edges of its parent',
    { padding_left: 20, padding_right: 20, border_style: 'solid', border_width: 1 },
    { horiz_alignment: 'center', margin_left: 10, margin_right: 10 },
    { width: 238, marginLeft: 10, marginRight: 10 },
  ],
  [
    'limits are shares or whole points',
    {},
    { max_width_css: '80%', max_height_css: '12.5px' },
    { maxWidth: '80%', maxHeight: 12 },
  ],
  [
    'at a fixed place it has its fixed size',
    { container_layout: 'fixed' },
    { top: 10, left: 20, width: 100, height: 50, margin_top: 5 },
    { position: 'absolute', top: 10, left: 20, width: 100, height: 50 },
  ],
])('an element is placed: %s', (_, parent, child, expected) => {
  const [outer, inner] = open(parent, child);
  // The test states the parent's width itself, and the case that expects 238 counts from it. It
  // has to be set before `told`, which takes a single reading.
  outer.state('current_width', 300);
  expect(told(getElementLayoutStyle, inner)).toMatchObject(expected);
});

test('a container spaces its children where it is told to', () => {
  // Both readings get the same two distances and differ in `use_gap` alone, so the second shows
  // that distances without the switch give no `rowGap`.
  const gaps = { container_layout: 'row', row_gap: 4, column_gap: 8 };
  const with_gaps = told(getContainerStyle, open({ ...gaps, use_gap: true })[0]);
  expect(with_gaps).toMatchObject({
    flexDirection: 'row',
    flexWrap: 'wrap',
    rowGap: 4,
    columnGap: 8,
  });
  expect(told(getContainerStyle, open(gaps)[0])).not.toHaveProperty('rowGap');
});

/**
 * Builds the three property names of one side from its name. `edge('left', 'solid', 2)` gives
 * `border_style_left`, `border_width_left` and `border_color_left`; without a width the side is 1
 * wide.
 */
const edge = (side: string, style: string, width = 1) => ({
  [`border_style_${side}`]: style,
  [`border_width_${side}`]: width,
  [`border_color_${side}`]: '#123456',
});

// The last column is how far something must reach out to cover the border: the negated width of
// each side. A border of 3 gives -3 all round, and sides of 1 and 2 give -1 and -2. With style
// `none` the given width of 2 counts as 0, so the reach is 0 as well.
test.each<[string, AuthorValue, Style, Style]>([
  [
    'none still rounds the corners',
    { border_style: 'none', border_width: 2, border_roundness: 8 },
    { borderWidth: 0, borderRadius: 8 },
    { top: 0, left: 0 },
  ],
  [
    'one for all sides',
    { border_style: 'dashed', border_width: 3, border_color: '#123456' },
    { borderWidth: 3, borderStyle: 'dashed', borderColor: '#123456', borderRadius: 0 },
    { top: -3, right: -3, bottom: -3, left: -3 },
  ],
  [
    'one for each side, in the style of the last',
    {
      four_border_style: true,
      ...edge('top', 'dashed'),
      ...edge('left', 'solid', 2),
      border_roundness_bottom: 6,
    },
    {
      borderTopWidth: 1,
      borderRightWidth: 0,
      borderBottomWidth: 0,
      borderLeftWidth: 2,
      borderTopColor: '#123456',
      borderStyle: 'solid',
      borderBottomRightRadius: 6,
    },
    { top: -1, right: 0, left: -2 },
  ],
])('a border: %s', (_, properties, expected, reach) => {
  const [outer] = open(properties);
  expect(told(getBorderStyle, outer)).toMatchObject(expected);
  // The adjustments have to repeat the border style itself and add the offsets to it, hence both
  // expectations in one object.
  expect(told(getBorderRadiusAdjustments, outer)).toMatchObject({ ...expected, ...reach });
});

/**
 * Shared by the gradient cases. Each spreads it first, so a case can still replace the starting
 * colour, as the one without colours does.
 */
const gradient = { background_style: 'gradient', background_gradient_from: '#111111' };
// The third column is the style of the view and the fourth the layer drawn behind it, null where
// there should be none. An empty style asks only that some object comes back, so those rows are
// about the layer.
test.each<[string, AuthorValue, AuthorValue, AuthorValue]>([
  [
    'a colour',
    { background_style: 'bgcolor', bgcolor: '#abcdef' },
    { backgroundColor: '#abcdef' },
    null,
  ],
  ['none', { background_style: 'none' }, { backgroundColor: 'transparent' }, null],
  [
    'a picture in its own size',
    {
      background_style: 'image',
      background_image: 'https://a.example/b.png',
      center_background: true,
    },
    {},
    {
      type: 'image',
      source: 'https://a.example/b.png',
      contentFit: 'none',
      contentPosition: 'center',
    },
  ],
  [
    'a gradient of two colours',
    { ...gradient, background_gradient_to: '#222222', background_gradient_direction: 'bottom' },
    {},
    { type: 'lgradient', colors: ['#111111', '#222222'], angle: 0 },
  ],
  [
    'a gradient of one colour, which is even',
    { ...gradient, background_gradient_to: '' },
    {},
    { type: 'lgradient', colors: ['#111111', '#111111'] },
  ],
  [
    'a gradient of no colour',
    { ...gradient, background_gradient_from: '', background_gradient_to: '' },
    {},
    null,
  ],
])('a background: %s', (_, properties, style, layer) => {
  const [outer] = open(properties);
  expect(told(getBackgroundStyle, outer)).toMatchObject(style);
  const found = told(get_background_layer, outer);
  // `toMatchObject` can't express the absence of a layer, so null takes its own branch. An
  // undefined layer passes too, since `told` has turned it into null.
  if (layer) expect(found).toMatchObject(layer);
  else expect(found).toBeNull();
});
