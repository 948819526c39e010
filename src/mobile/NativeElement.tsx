import { memo, type ReactNode, useLayoutEffect, useState } from 'react';
import { Text } from 'react-native';
import type { ElementInstance } from '@/core/element_instance';
import { children_in_order } from './children_in_order';
import { conditions, Drawings, type Drawn, drawn_of } from './drawings';
import { traits_of } from './element_notes';
import type { NativeComponent } from './nativeComponentRegistry';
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
  const {
    Component = FallbackComponent,
    has_children,
    is_empty,
    shows_hidden,
  } = traits_of(instance.element);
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

export const FallbackComponent: NativeComponent = ({ instance }: Props) => (
  <Text>Bad element type: {instance.element.type()}</Text>
);
