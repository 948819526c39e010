/** @jsxImportSource solid-js */
import {
  type Component,
  createComponent,
  createMemo,
  type JSX,
  type ParentProps,
  Show,
  useContext,
} from 'solid-js';
import { autorun_top } from '@/u/shared/async/autorun';
import { UnexpectedError } from '@/u/shared/errors';
import { follow } from './autorun_hooks';
import { BodyPortal } from './BodyPortal';
import type { ElementProps } from './createElement';
import type { StyleRecord } from './css_text';
import { EditorContext } from './EditorContext';

type Css = JSX.CSSProperties;

/**
 * Draws a component in the editor's canvas, which puts a wrapper of its own around it. That has the
 * element's place in its parent.
 */
export function draw_wrapped(
  // biome-ignore lint/suspicious/noExplicitAny: see its builder.
  component: Component<any>,
  props: ElementProps,
  outer_style: () => StyleRecord,
): JSX.Element {
  const { instance } = props;
  const Wrapper = useContext(EditorContext)?.wrapper;
  if (!Wrapper) throw new UnexpectedError('Edit-mode should define the context');
  const outer = createMemo(() => outer_style() as Css);
  const element = () => autorun_top(() => createComponent(component, props));

  const draw = () => {
    // An instance whose destruction has begun gets no view, and no wrapper is made for it.
    if (instance.destroy_started()) return undefined;
    if (!instance.element.manual_wrapper()) {
      return (
        <Wrapper instance={instance} style={outer()}>
          {element()}
        </Wrapper>
      );
    }
    // The component places this wrapper itself. Its own styles come last, so they win over the
    // outer ones where both set a property.
    const value = (own: ParentProps<{ style?: Css }>) => (
      <Wrapper instance={instance} style={{ ...outer(), ...own.style }}>
        {own.children}
      </Wrapper>
    );
    // Defined before the component is created, so that it finds the wrapper in its props from the
    // start.
    Object.defineProperty(props, 'wrapper', { value, enumerable: true });
    return element();
  };
  // The view sits in an object so that an undefined view also counts as drawn. Both branches below
  // ask for it, and moving between the body and the parent reuses the one view instead of creating
  // the component twice.
  let drawn: { view: JSX.Element } | undefined;
  const view = () => {
    drawn ??= { view: draw() };
    return drawn.view;
  };
  const is_apart = follow(() => instance.attach_to_body(), false);
  return (
    <Show when={is_apart()} fallback={view()}>
      <BodyPortal>{view()}</BodyPortal>
    </Show>
  );
}
