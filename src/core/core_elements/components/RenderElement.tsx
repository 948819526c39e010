/** @jsxImportSource solid-js */
import {
  catchError,
  createComponent,
  createSignal,
  type JSX,
  mergeProps,
  Show,
  untrack,
} from 'solid-js';
import { report_element } from '@/core/element_instance/report';
import { warn } from '@/logger';
import { type KeyBase, WaitFor } from '@/u/shared/async/k_async';
import { NotReadyError } from '@/u/shared/errors';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { onAfterMount } from './autorun_hooks';
import { LegacyComponent } from './LegacyComponent';

interface Properties {
  instance: WebElementInstance;
  /** Handed on to the component. */
  [other: string]: unknown;
}

/** Draws an element, and what it holds, once it is to be drawn. */
export function RenderElement(props: Properties): JSX.Element {
  const { instance } = props;
  // Without its draw signal nothing would tell when the element is to be drawn, so it is left out
  // with a warning and the rest of the page goes on.
  if (!instance.is_solid_initialized) {
    warn(`Element without a draw signal is not drawn: ${instance.toUniqueString()}`);
    return undefined;
  }
  // What has a component, or has no children, is marked as soon as it is mounted. A legacy element
  // with children isn't marked here.
  if (instance.element.E.solid_component || !instance.children.length) {
    onAfterMount(() => instance.mark_skeleton_ready());
  }
  const { draw_signal } = instance;
  // If it is to be drawn already, it is drawn without a Show around it, and a later false doesn't
  // take it away. Otherwise the Show waits for the signal.
  return untrack(() => draw_signal.get()) ? (
    draw(props)
  ) : (
    <Show when={draw_signal.get()}>{draw(props)}</Show>
  );
}

/** Of one that fails nothing is drawn, and its neighbours stand. */
function draw(props: Properties): JSX.Element {
  const { instance } = props;
  let has_failed = false;
  const view = catchError(
    () => draw_once_ready(props),
    (failure) => {
      // The flag covers only a failure during the first drawing. One that comes later, from an
      // effect further down, is still reported, but by then the view has been returned.
      has_failed = true;
      report_element(instance.element, 'drawn', failure);
    },
  );
  return has_failed ? undefined : view;
}

/** In the editor a part of the definition may have to be loaded first. */
function draw_once_ready(props: Properties): JSX.Element {
  try {
    return createComponent(component_of(props.instance), with_children(props));
  } catch (error) {
    // Anything but a missing part goes on to the catchError in draw.
    if (!(error instanceof NotReadyError)) throw error;
    const [has_come, come] = createSignal(false);
    // Once the key has turned, drawing starts over from draw, so a second missing part is waited
    // for in the same way.
    WaitFor(error.not_ready_key as KeyBase, () => come(true));
    return <Show when={has_come()}>{draw(props)}</Show>;
  }
}

/**
 * LegacyComponent steps in if the instance isn't rendered using Solid, and also if the element has
 * no component to give.
 */
const component_of = (instance: WebElementInstance) =>
  (instance.rendering_using_solid() && instance.element.solid_component()) || LegacyComponent;

const render_child = (instance: WebElementInstance): JSX.Element =>
  createComponent(RenderElement, { instance });

function with_children(props: Properties): Properties {
  const { element } = props.instance;
  if (!element.can_have_children() || element.draws_own_children()) return props;
  return mergeProps(props, {
    // A getter, so that the children are made only when the component reads them, and within that
    // component. An element that never reads them makes none.
    get children() {
      const { children, pieces } = props.instance;
      return pieces ? pieces.begin(render_child) : children.map(render_child);
    },
  });
}
