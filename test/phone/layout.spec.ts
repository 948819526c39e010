/*
 * Draws one app in a browser page and through the phone bundle, and compares the boxes of groups
 * that are recognised by background colour alone. The groups come from a seeded generator, so both
 * sides get the same tree, and a failure can be repeated. Each colour carries its group's number
 * in green and blue, both readers turn it back into the same key, and `moved` lists the keys whose
 * numbers differ. Two further tests stay in the browser and measure texts in fitted groups and the
 * content of reusable elements.
 */
import { readFile } from 'node:fs/promises';
import seedrandom from 'seedrandom';
import type { Identified } from '../../example/app/stored_forms.ts';
import { expect, see_view, test } from '../fixtures.ts';
import { open_on_phone, safe_area } from '../phone.ts';
import { element, group, open_app, reusable, serve, view } from '../views.ts';

type Box = Record<'x' | 'width' | 'height', number>;
type Boxes = Record<string, [left: number, top: number, width: number, height: number]>;

/** Groups in groups, each with a colour of its own, by which it is found. */
function random_groups(seed: string, total: number): Identified[] {
  // The order of the draws is part of the layout: one `one_of` more or less shifts all later
  // choices, so such an edit gives another tree for the same seed.
  const random = seedrandom(seed);
  const one_of = <T>(...choices: T[]) => choices[Math.floor(random() * choices.length)] as T;
  const margin = () => one_of(0, 0, 0, 6, 14);
  let count = 0;

  function any_group(depth: number): Identified {
    // Shared by all trees and not reset between them, so ids and colours stay unique and siblings
    // get a rising `order`.
    count += 1;
    // At depth 0 the short circuit takes no random number. As the outermost groups start at depth
    // 2, nesting ends after three levels.
    const is_leaf = depth === 0 || random() < 0.2;
    const size = is_leaf
      ? { single_width: one_of(true, false), min_width_css: one_of('20px', '50px', '90px') }
      : { fit_width: one_of(true, false), padding_left: margin(), padding_top: margin() };
    const properties = {
      order: count,
      background_style: 'bgcolor',
      border_style: 'none',
      bgcolor: `#01${count.toString(16).padStart(4, '0')}`,
      container_layout: one_of('row', 'column'),
      fit_height: !is_leaf,
      use_gap: one_of(true, false),
      row_gap: 7,
      column_gap: 5,
      container_horiz_alignment: one_of('flex-start', 'center', 'space-between'),
      horiz_alignment: one_of('flex-start', 'center', 'flex-end', 'stretch'),
      vert_alignment: one_of('flex-start', 'center', 'flex-end', 'stretch'),
      margin_left: margin(),
      margin_right: margin(),
      margin_top: margin(),
      margin_bottom: margin(),
      ...size,
    };
    // Taken before the children are made, since each of them raises `count`: a parent with number
    // 7 has its first child at 8.
    const id = `group_${count}`;
    if (is_leaf) return group(id, one_of(10, 30, 50), properties);
    const elements = Array.from({ length: one_of(1, 2, 3) }, () => any_group(depth - 1));
    return element('Group', id, properties, { elements });
  }
  return Array.from({ length: total }, () => any_group(2));
}

/**
 * Playwright sends this function to the page as source text, so it must not use values from module
 * scope. `Boxes` is only a type and leaves no trace at run time.
 */
function boxes_in_browser(): Boxes {
  const found: Boxes = {};
  for (const node of document.querySelectorAll('div')) {
    const [, high, low] =
      /^rgb\(1, (\d+), (\d+)\)$/.exec(getComputedStyle(node).backgroundColor) ?? [];
    const { left, top, width, height } = node.getBoundingClientRect();
    // Group 300 has the colour #01012c, which is rgb(1, 1, 44), and 1 * 256 + 44 gives 300 again.
    // Nodes of other colours leave `low` undefined and are skipped.
    if (low) found[Number(high) * 256 + Number(low)] = [left, top, width, height];
  }
  return found;
}

/** What stands elsewhere by more than a point: phones round by their own pixels. */
const moved = (one: Boxes, other: Boxes) =>
  Object.keys(one).filter((id) =>
    one[id]?.some((length, at) => Math.abs(length - (other[id]?.[at] ?? 0)) > 1.01),
  );

test('a phone places everything where a browser does', async ({ page, server }) => {
  const properties = { padding_left: 12, padding_right: 12, fit_height: true };
  const app = { views: [view('view', properties, { elements: random_groups('layout', 40) })] };
  await open_app(page, server, app);
  await see_view(page, 'view');

  const phone = open_on_phone(await readFile('dist/android.js', 'utf8'), {
    originallyBundledAppData: serve(server, app),
    originallyBundledMetadata: { timestamp: 1 },
    runtimeVersion: '1',
  });
  const boxes_on_phone = () => {
    const found: Boxes = {};
    for (const [{ props }, { left, top, width, height }] of phone.frames()) {
      // The mask drops the alpha byte, so that 0xff01012c becomes 0x01012c, whose upper part is
      // the 1 that marks a random group.
      const colour = (props.backgroundColor ?? 0) & 0xffffff;
      // The phone counts from the top of its screen, the browser from the top of the page, so the
      // safe area is taken off first.
      if (colour >> 16 === 1) found[colour & 0xffff] = [left, top - safe_area.top, width, height];
    }
    return found;
  };
  try {
    await expect.poll(() => Object.keys(boxes_on_phone()).length).toBeGreaterThan(150);
    const boxes = await page.evaluate(boxes_in_browser);
    // A group that is missing on the phone counts as a box of zeros and so shows up as moved. The
    // browser is measured once, the phone again at each try until it has settled.
    await expect.poll(() => moved(boxes, boxes_on_phone())).toEqual([]);
  } finally {
    phone.switch_off();
  }
});

test('badges are as wide as their words, and a long text ends with its row', async ({
  page,
  server,
}) => {
  const words = (id: string, text: string, more = {}) =>
    element('Text', id, { text, font_size: 14, fit_height: true, ...more });
  const around = (id: string, container_layout: string, text: Identified, more = {}) =>
    element(
      'Group',
      id,
      { container_layout, fit_width: true, fit_height: true, padding_left: 8, ...more },
      { elements: [text] },
    );
  const centred = { horiz_alignment: 'center', margin_left: 10, margin_right: 10 };
  const long = 'To be read from one end to the other. '.repeat(4);
  const elements = [
    around('badge', 'row', words('sale', 'Winter sale')),
    around('chip', 'column', words('soon', 'Soon at home', centred), { order: 2 }),
    around('row', 'row', words('long', long, { fit_width: true, margin_left: 20 }), { order: 3 }),
  ];
  await open_app(page, server, { views: [view('view', {}, { elements })] });
  await see_view(page, 'view');
  const box_of = async (id: string) => (await page.getByTestId(id).boundingBox()) as Box;
  // A width above 60 shows that the words are not squeezed, and a height below 24 leaves no room
  // for a second line at font size 14.
  for (const id of ['sale', 'soon']) {
    await expect.poll(async () => (await box_of(id)).width).toBeGreaterThan(60);
    expect((await box_of(id)).height).toBeLessThan(24);
  }
  const { x, width } = await box_of('long');
  expect(x + width).toBeLessThanOrEqual(390);
});

test('what a reusable element holds is as wide as each of its places asks', async ({
  page,
  server,
}) => {
  const colour = { background_style: 'bgcolor', bgcolor: '#010001' };
  const size = { min_width_css: '50px', max_width_css: '200px', horiz_alignment: 'center' };
  const inside = group('inside', 20, { ...colour, ...size });
  const around = group('around', 20, {}, { elements: [inside] });
  const placed = (order: number, fit_width: boolean) =>
    element('CustomElement', `placed_${order}`, { custom_id: 'card', order, fit_width });
  const elements = [placed(1, true), placed(2, false)];
  await open_app(page, server, {
    element_definitions: [reusable('card', {}, { elements: [around] })],
    views: [view('view', {}, { elements })],
  });
  const widths = () =>
    page
      .locator('div')
      .evaluateAll((views) =>
        views
          .filter((view) => getComputedStyle(view).backgroundColor === 'rgb(1, 0, 1)')
          .map((view) => view.getBoundingClientRect().width),
      );
  // Both places share one definition. The one that fits its width shrinks the group to its minimum
  // of 50, the other lets it grow to its maximum of 200.
  await expect.poll(widths).toEqual([50, 200]);
});
