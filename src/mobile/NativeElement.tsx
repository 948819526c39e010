import { memo, type ReactNode, useLayoutEffect, useState } from 'react';
import { Text } from 'react-native';
import { orders_by_layout } from '@/core/child_order';
import type { ElementInstance } from '@/core/element_instance';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { log } from '@/logger';
import { UnexpectedError } from '@/u/shared/errors';
import { get_or_make } from '@/u/shared/get_or_make';
import { own } from '@/u/shared/k_object';
import { conditions, Drawings, type Drawn, drawn_of } from './drawings';
import { getNativeComponent, type NativeComponent } from './nativeComponentRegistry';
import { Measuring } from './styles/element_look';

interface Props {
  instance: ElementInstance;
}

/** Draws an element as its type says, and so everything that it holds. */
export const NativeElement = ({ instance }: Props) => useDrawings([instance], draw(instance));

/** What an element holds that has a component of its own: it is drawn again without that one. */
const Children = memo(({ instance }: Props) =>
  useDrawings(instance.children, draw_children(instance)),
);

function useDrawings(instances: readonly ElementInstance[], drawn: ReactNode): ReactNode {
  const [, redraw] = useState({});
  const [drawings] = useState(() => new Drawings(() => redraw({})));
  useLayoutEffect(() => drawings.show(instances));
  useLayoutEffect(() => () => drawings.leave(), [drawings]);
  return (
    <>
      {drawn}
      {drawings.measured.map((instance) => (
        <Measuring key={instance.toUniqueString()} instance={instance} />
      ))}
    </>
  );
}

/**
 * What never changes needs no component: it is drawn by the one around it, as somebody would write it
 * by hand. A view may hold a thousand such elements.
 */
function draw(instance: ElementInstance, key?: string): ReactNode {
  const last = drawn_of(instance);
  if (last?.node !== undefined) return last.node;
  const { Component, has_children, is_empty, shows_hidden } = traits_of(instance.element);
  const drawn: Drawn = {
    node: null,
    conditions: conditions(instance),
    is_within: last?.is_within,
    is_shown: false,
  };
  instance.drawn = drawn;
  if (is_empty) instance.mark_children_registered();
  if (!instance._is_visible_me && !shows_hidden) return null;
  const children = () => (has_children ? draw_children(instance) : undefined);
  const still =
    last?.is_within === false ? undefined : Component.draw_fixed?.(instance, children, key);
  drawn.is_within = still !== undefined;
  drawn.node = still ?? (
    <Component key={key} instance={instance}>
      {has_children ? <Children instance={instance} /> : undefined}
    </Component>
  );
  return drawn.node;
}

const draw_children = (instance: ElementInstance): ReactNode =>
  children_in_order(instance).map((child) => draw(child, child.element_id()));

/** What each container holds, as it is drawn: to compare elements takes longer than to draw them. */
const orders = new WeakMap<GenericElement, readonly GenericElement[]>();

const is_in_order = (children: readonly ElementInstance[], order?: readonly GenericElement[]) =>
  order?.length === children.length && order.every((one, at) => children[at]?.element === one);

/** A container whose children can't be put in order stays empty, and the others are drawn. */
function children_in_order(instance: ElementInstance): ElementInstance[] {
  try {
    const { element, children } = instance;
    const layout = element.container_layout();
    const comparison = own(orders_by_layout, layout ?? '');
    if (!comparison) throw new UnexpectedError('Element has no container layout', { layout });
    const container = element.stored_node.definition_or_self;
    if (!is_in_order(children, orders.get(container))) {
      children.sort(comparison);
      const order = children.map(({ element }) => element);
      orders.set(container, order);
    }
    return children;
  } catch (failure) {
    log(failure);
    return [];
  }
}

/** What holds for all instances of an element. */
interface Traits {
  Component: NativeComponent;
  /** Whether what it holds is drawn here. */
  has_children: boolean;
  /** Whether that is nothing. */
  is_empty: boolean;
  shows_hidden: boolean;
}

const traits = new WeakMap<GenericElement, Traits>();

const traits_of = (element: GenericElement): Traits =>
  get_or_make(traits, element, () => {
    const { E } = element;
    const may_hold = element.can_have_children() && !element.draws_own_children();
    const is_empty =
      may_hold && !E.register_children && !element.definition_or_self.elements().length;
    return {
      Component: getNativeComponent(element) ?? FallbackComponent,
      has_children: may_hold && !is_empty,
      is_empty,
      shows_hidden: !!E.render_when_invisible,
    };
  });

export const FallbackComponent = ({ instance }: Props) => (
  <Text>Bad element type: {instance.element.type()}</Text>
);
