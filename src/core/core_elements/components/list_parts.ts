/*
 * Builds elements for the parts of a list from a component and a function that gives its place.
 * The place is added as the last style, after those of the container and the basic ones. It is
 * marked as outer positioning, so in the editor it goes to what wraps the element and not to its
 * own node.
 */
import type { Component } from 'solid-js';
import type { ElementInstance } from '@/core/element_instance';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { containerProperties, containerStyling } from './container_wrappers';
import { createElement } from './createElement';
import type { StyleRecord } from './css_text';
import { ComponentStyle } from './properties';
import { basicStyling } from './styling';

/**
 * Used when a part is set to have its own size but the property for it comes out empty.
 */
const USUAL = '160px';

/** The size of a part that has one of its own, else what its list gives it. */
const size = (instance: ElementInstance, dimension: 'width' | 'height', otherwise: string) =>
  instance.get_static_property(`single_${dimension}`)
    ? evaluate_property(instance, `min_${dimension}_css`) || USUAL
    : otherwise;

/**
 * A plain number stays as it is in CSS: 3 is written as 3, not 3px.
 */
const order = (instance: ElementInstance) => ({ order: instance.get_static_property('order') });

/** How the parts of a phone's list stand in it, by their types. */
export const places = {
  // With single_height set and a minimum of 80px the height is 80px; with it unset, fit-content.
  VerticalListItem: (instance: ElementInstance): StyleRecord => ({
    width: '100%',
    height: size(instance, 'height', 'fit-content'),
    ...order(instance),
  }),
  // Without the flex-shrink of 0, items that are wider together than their row would be squeezed
  // instead of keeping their width.
  HorizontalListItem: (instance: ElementInstance): StyleRecord => ({
    width: size(instance, 'width', 'max-content'),
    height: size(instance, 'height', '100%'),
    'align-self': evaluate_property(instance, 'vert_alignment'),
    'flex-shrink': 0,
    ...order(instance),
  }),
  SectionHeader: (instance: ElementInstance): StyleRecord => ({
    width: size(instance, 'width', '100%'),
    height: size(instance, 'height', 'fit-content'),
    ...order(instance),
  }),
};

// biome-ignore lint/suspicious/noExplicitAny: see its builder.
export const list_part = (component: Component<any>, place: (typeof places)['SectionHeader']) =>
  createElement(
    component,
    (element) => ({ shouldAddWrapper: element.should_add_extra_wrapper() }),
    (element, { shouldAddWrapper }) => ({
      properties: containerProperties(shouldAddWrapper),
      styles: [
        ...containerStyling(shouldAddWrapper),
        ...basicStyling(element),
        new ComponentStyle(place, { outerPositioning: true }),
      ],
    }),
  );
