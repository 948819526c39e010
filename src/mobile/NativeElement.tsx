import { type ReactNode, useLayoutEffect, useMemo, useState } from 'react';
import { Text } from 'react-native';
import type { ElementInstance } from '@/core/element_instance';
import { LAYOUT_PROPERTIES } from '@/core/layout_css';
import { log } from '@/logger';
import { UnexpectedError } from '@/u/shared/errors';
import { getNativeComponent } from './nativeComponentRegistry';

interface Props {
  instance: ElementInstance;
}

/**
 * Draws an element with the component of its type, and so everything that it holds. When somebody
 * first asks for the element's size or its presses, that component is drawn again, but nothing in it.
 */
export function NativeElement({ instance }: Props) {
  const { element } = instance;
  const { E } = element;
  const is_drawn = instance._is_visible_me || !!E.render_when_invisible;
  useInstance(instance, is_drawn);
  const children = useMemo(() => is_drawn && draw_children(instance), [instance, is_drawn]);
  if (!is_drawn) return null;
  const type = E.is_mobile_plugin ? 'PluginElement' : element.type();
  const Component = getNativeComponent(type) ?? FallbackComponent;
  return <Component instance={instance}>{children}</Component>;
}

export const FallbackComponent = ({ instance }: Props) => (
  <Text>Bad element type: {instance.element.type()}</Text>
);

/** What a draw depends on, and the instance's listener hears of: one bit for each. */
const conditions = (instance: ElementInstance): number =>
  Number(instance._is_visible_me) +
  2 * Number(instance.is_asked('run_on_layout')) +
  4 * Number(instance.is_asked('run_on_is_pressed'));

function useInstance(instance: ElementInstance, is_drawn: boolean): void {
  const [, redraw] = useState({});
  const drawn = conditions(instance);
  useLayoutEffect(() => {
    // It may be told while another component is drawn, when this one must not be.
    const hear = () => queueMicrotask(() => redraw({}));
    instance.listener = hear;
    if (conditions(instance) !== drawn) redraw({});

    if (!instance.element.draws_own_children()) instance.mark_children_drawn();
    instance.mark_skeleton_ready();
    instance.mark_component(is_drawn);
    return () => {
      if (instance.listener === hear) instance.listener = undefined;
      instance.mark_component(false);
    };
  }, [instance, is_drawn]);
}

/** A container whose children can't be put in order stays empty, and the others are drawn. */
function draw_children(instance: ElementInstance): ReactNode {
  const { element } = instance;
  if (!element.can_have_children() || element.draws_own_children()) return undefined;
  try {
    const layout = element.container_layout();
    const entry = LAYOUT_PROPERTIES[layout ?? ''];
    if (!entry) throw new UnexpectedError('Element has no container layout', { layout });
    return instance.children
      .sort(entry.sort_fn)
      .map((child) => <NativeElement key={child.element_id()} instance={child} />);
  } catch (failure) {
    log(failure);
    return undefined;
  }
}
