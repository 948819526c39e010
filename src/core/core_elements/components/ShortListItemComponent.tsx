/** @jsxImportSource solid-js */
import type { JSX } from 'solid-js';
import type { ElementInstance } from '@/core/element_instance';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { ContainerBox } from './ContainerBox';
import type { ContainerProperties } from './container_wrappers';
import type { ElementProps } from './createElement';
import type { StyleRecord } from './css_text';
import { list_part } from './list_parts';

/** In the editor: a cell of a phone's grid. */
const ShortListItemComponent = (props: ElementProps & ContainerProperties): JSX.Element => (
  <ContainerBox {...props} style={{ ...props.style, overflow: 'visible' }} />
);

/**
 * A cell keeps its own minimum only if the static switch is on and the value starts with a whole
 * number other than 0. So '120px' with the switch on gives '120px', while '0px', an unset value or
 * a switch that is off all give '100%', filling the grid's track.
 */
function size(instance: ElementInstance, dimension: 'width' | 'height'): string {
  const css: string = evaluate_property(instance, `min_${dimension}_css`) ?? '0';
  const has_own = instance.get_static_property(`single_${dimension}`) && Number.parseInt(css, 10);
  return has_own ? css : '100%';
}

const getHeightAndWidth = (instance: ElementInstance): StyleRecord => ({
  width: size(instance, 'width'),
  height: size(instance, 'height'),
});

/**
 * The order is a static property, while the alignment is evaluated. A flex-shrink of 0 keeps the
 * cell from being squeezed below its size wherever its parent lays it out as a flex item.
 */
export const shortListItemComponent = list_part(ShortListItemComponent, (instance) => ({
  order: instance.get_static_property('order'),
  'align-self': evaluate_property(instance, 'vert_alignment'),
  ...getHeightAndWidth(instance),
  'flex-shrink': 0,
}));
