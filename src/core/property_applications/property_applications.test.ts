/*
 * Checks the applications as a group: their names, which of their fields a style may carry, and
 * how a type can leave fields out. Further cases place an element in a small opened view and ask
 * ResponsiveElement what would animate there. The last one covers the shadow of elevation levels.
 */
import { expect, test, vi } from 'vitest';

// Hoisted above the imports, so that both globals exist by the time the imported modules are
// evaluated.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import { is_style_property } from '@/core/style_properties';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { open_view } from '../../../test/world';
import { applications, Background, Border, Font, ResponsiveElement } from '.';
import { shadow_of_level } from './shadows';

test('each application knows itself by the key under which plugins name it', () => {
  const keys = Object.keys(applications);
  expect(keys).toHaveLength(24);
  // The name given to application() and the key in the index are written separately; this keeps
  // them equal, in order as well.
  expect(Object.values(applications).map((Application) => new Application().class_name)).toEqual(
    keys,
  );
});

test('styles carry looks, and neither place nor size', () => {
  for (const { data } of Object.values(applications)) {
    for (const [name, field] of Object.entries(data.field_names)) {
      const is_look = !data.not_in_style && !field.prop_not_in_style;
      // The name is part of both sides so that a failure tells which field disagrees.
      expect([name, is_style_property(name)]).toEqual([name, is_look]);
    }
  }
  const looks = ['bgcolor', 'border_color_left', 'padding_top', 'boxshadow_color', 'font_face'];
  const places = [
    'width',
    'top',
    'margin_top',
    'min_width_css',
    'container_layout',
    'default_width',
  ];
  // Filtering both lists at once shows that the looks pass and that none of the places does.
  expect([...looks, ...places].filter(is_style_property)).toEqual(looks);
});

test('a type can leave some fields to itself', () => {
  const font = new Font('input', { left_alone: ['font_color'] });
  expect([font.sel_fn, font.uses_properties.includes('font_color')]).toEqual(['input', false]);
  // Leaving a field alone narrows the instance only; the list on the class, shared by the other
  // uses, stays whole.
  expect(Font.properties).toContain('font_color');
  expect(new Background().uses_properties).toEqual(Background.properties);
  expect(Border.properties).toContain('border_roundness_left');
});

/**
 * Puts an element with the given properties into a group of the given layout and returns that
 * inner element. The definition is merged into the group's type.
 */
const place = (properties: object, container_layout = 'relative', definition = {}) => {
  const group = { properties: { container_layout }, elements: { inner: { properties } } };
  const definitions = {
    'Element:Group': { field_names: {}, can_have_children: true, ...definition },
  };
  const [outer] = open_view({ group }, { definitions }).children;
  return outer?.children[0]?.element as GenericElement;
};
const margins = (element: GenericElement) => {
  const { transition_properties } = new ResponsiveElement();
  // An application may hold a plain record instead of a function, hence the check before the call.
  const all = typeof transition_properties === 'function' && transition_properties(element);
  return all && [all.margin_top, all.margin_left];
};

// One vertical and one horizontal margin are enough, as each stands for its dimension. With
// fit_height set, margin-top moves alone while margin-left still brings the width along.
test.each([
  [
    {},
    'relative',
    {},
    [
      ['margin-top', 'height'],
      ['margin-left', 'width'],
    ],
  ],
  [{ fit_height: true }, 'relative', {}, ['margin-top', ['margin-left', 'width']]],
  [{ single_width: true }, 'relative', {}, [['margin-top', 'height'], 'margin-left']],
  [{}, 'column', {}, ['margin-top', 'margin-left']],
  [{}, 'relative', { uses_inset_instead_of_margin: true }, ['top', 'left']],
])(
  'with %j in a %s container its margins animate as they should',
  (own, layout, type, expected) => {
    expect(margins(place(own, layout, type))).toEqual(expected);
  },
);

test('an element animates its one size or its limits', () => {
  const conditions = Object.entries(new ResponsiveElement().transition_conditions ?? {});
  const passed = (element: GenericElement) =>
    conditions.filter(([, passes]) => passes(element)).map(([name]) => name);
  // Only the width is single here, so the height falls back to its two limits.
  expect(passed(place({ single_width: true }))).toEqual([
    'width_css',
    'min_height_css',
    'max_height_css',
  ]);
});

test('what is no level of elevation casts no shadow', () => {
  expect(shadow_of_level('L4')).toEqual({ horizontal: 0, vertical: 8, blur: 8, spread: 0 });
  expect(shadow_of_level('')).toEqual({ horizontal: 0, vertical: 0, blur: 0, spread: 0 });
});
