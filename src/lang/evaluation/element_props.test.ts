/*
 * Checks the width and height rules of `element_props` against small worlds of one page holding
 * one Box. Each case gives a type definition, the element's own properties and sometimes a
 * container layout; `show` builds the world, shows the page and then the box under it, and the
 * answers for both dimensions are compared at once. The first table covers filling and fitting,
 * the second the CSS limits.
 */
import { expect, test, vi } from 'vitest';
import { open_world, show_element } from '../../../test/world';

// Vitest runs hoisted code ahead of the static imports, so the modules loaded below already find a
// `window`.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));

import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import * as props from './element_props';

/** An element of a container with that layout. */
function show(definition: object, own: AuthorValue, container_layout = 'row'): ElementInstance {
  // The case's own properties are spread last and can replace the 80 by 20 size, which shows up as
  // '80px' and '20px' where the size is fixed.
  const elements = { e1: { id: 'e1', type: 'Box', properties: { width: 80, height: 20, ...own } } };
  const page = { id: 'p1', name: 'p', type: 'Page', properties: { container_layout }, elements };
  const app = open_world({
    app: { pages: { p1: page } },
    definitions: {
      'Element:Box': { field_names: {}, uses_css_responsive: true, ...definition },
      'Element:Page': { field_names: {} },
    },
  });
  const element = app.element('e1') as GenericElement;
  return show_element(element, show_element(element.root() as GenericElement));
}

/**
 * `fit` belongs in a type definition and says what is possible; `fits` goes among the element's
 * own properties and asks for it. A case needs both before a width fits this way.
 */
const fit = { can_fit_width: true, can_fit_height: true };
const fits = { fit_width: true, fit_height: true };
const fill = { only_fixed_or_fill_width: true, only_fixed_or_fill_height: true };
const only_fit = { only_fixed_or_fit_width: true, only_fixed_or_fit_height: true };
const older = { uses_css_responsive: false };

test.each<[string, object, AuthorValue, string | undefined, string]>([
  ['laid out by the older engine', older, {}, 'row', 'height fits'],
  ['filling what it gets', fill, {}, 'row', 'width fills, height fills'],
  ['of a type that fills, in one size', fill, { single_width: true }, 'row', 'height fills'],
  ['of a type that fits', only_fit, {}, 'row', 'width fits, height fits'],
  ['told to fit', fit, fits, 'relative', 'width fits, height fits'],
  ['told to fit where all have their place', fit, fits, 'fixed', ''],
  ['told nothing in a row', fit, {}, 'row', 'height fits'],
  ['stretched in a row', fit, { vert_alignment: 'stretch' }, 'row', ''],
  ['stretched in a column', fit, { ...fits, horiz_alignment: 'stretch' }, 'column', 'height fits'],
  ['unable to fit', {}, fits, 'relative', ''],
])('an element %s', (_, definition, own, layout, expected) => {
  const instance = show(definition, own, layout);
  const answers = {
    'width fills': props.is_filling_width(instance),
    'width fits': props.is_fitting_width(instance),
    'height fills': props.is_filling_height(instance),
    'height fits': props.is_fitting_height(instance),
  };
  // The order of the keys above is kept, so an expected text names width before height; with no
  // true answer it is empty.
  const true_ones = Object.entries(answers).filter(([, answer]) => answer);
  expect(true_ones.map(([name]) => name).join(', ')).toBe(expected);
});

/**
 * No `max_height_css` is given, which is why elements of variable size end with undefined.
 */
const limits = { min_width_css: '10%', max_width_css: '50%', min_height_css: '5px' };

test.each<[string, object, AuthorValue, (string | undefined)[]]>([
  ['laid out by the older engine', older, {}, ['0px', undefined, '0px', undefined]],
  ['filling what it gets', fill, limits, ['0px', '100%', '0px', '100%']],
  ['of a type that fits', only_fit, limits, ['0px', undefined, '0px', undefined]],
  ['of variable size', {}, limits, ['10%', '50%', '5px', undefined]],
  ['of variable size without limits', {}, {}, ['0px', undefined, '0px', undefined]],
  ['of one width', {}, { ...limits, single_width: true }, ['10%', '10%', '5px', undefined]],
  ['of fixed size', { force_fixed: true }, limits, ['80px', '80px', '20px', '20px']],
  ['without a width', { no_width: true }, limits, ['0px', '100%', '5px', undefined]],
])('the limits of an element %s', (_, definition, own, expected) => {
  const instance = show(definition, own);
  expect([
    props.min_width_css(instance),
    props.max_width_css(instance),
    props.min_height_css(instance),
    props.max_height_css(instance),
  ]).toEqual(expected);
});
