/** @jsxImportSource solid-js */
import { createSignal, type JSX, Show } from 'solid-js';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { in_safe_mode, SANDBOX, write_frame } from '@/web/elements/author_markup';
import { should_block_cookies } from '../shared/cookies';
import { onAfterMount } from './autorun_hooks';
import { createElement, type ElementProps } from './createElement';
import { defaultEventHandlers, jqueryHTML } from './event_handlers';
import { ComponentProperty } from './properties';
import { placedStyling } from './styling';

interface Properties extends ElementProps {
  deferDrawing: boolean;
  html: string;
  useIframe?: boolean;
}

/**
 * Writes the author's markup into a div of the page, or into an iframe when useIframe is on. Both
 * ways read it through html(), so a deferred drawing holds back either.
 */
function HTMLComponent(props: Properties): JSX.Element {
  const { instance } = props;
  // A running app in safe mode gets the bare box: no markup is written and no default handlers are
  // attached, but props.ref still receives its node.
  if (instance.run_mode() && in_safe_mode()) {
    return <div id={props.id} ref={props.ref} style={props.style} classList={props.classList} />;
  }
  // True from the start unless drawing is deferred. Then html() gives '' until the wait for
  // visibility calls begin(true).
  const [may_begin, begin] = createSignal(!props.deferDrawing);
  if (props.deferDrawing) onAfterMount(() => instance.wait_for_visible_lite(() => begin(true)));
  const html = () => (may_begin() ? props.html : '');

  const box = (content: JSX.Element, fill?: (node: HTMLElement) => void) => {
    const ref = (node: HTMLElement) => {
      props.ref(node);
      defaultEventHandlers(node, () => instance);
      fill?.(node);
    };
    return (
      <div id={props.id} ref={ref} style={props.style} classList={props.classList}>
        {content}
      </div>
    );
  };
  // A box is built only when its branch is chosen, so a change of useIframe makes a new div and
  // calls its ref again. html stands behind the spread, or the iframe would get the markup
  // undelayed.
  return (
    <Show when={props.useIframe} fallback={box(undefined, (node) => jqueryHTML(node, html))}>
      {box(<HTMLIframe {...props} html={html()} />)}
    </Show>
  );
}

/** A document of its own for the markup. */
function HTMLIframe(props: Properties): JSX.Element {
  let frame: HTMLIFrameElement | undefined;
  // The ref has set frame by the time this runs. props.html is listed as what to follow, so new
  // markup is written into the same iframe.
  onAfterMount(
    (html: string) => frame && write_frame(frame, html, props.instance),
    [() => props.html],
  );
  return (
    <iframe
      ref={frame}
      title={props.instance.element.get_name()}
      src="about:blank"
      sandbox={should_block_cookies() ? SANDBOX : undefined}
      style={{ width: '100%', height: '100%', border: 'none' }}
    />
  );
}

/**
 * defer_drawing is read once per element and acts twice: it holds back the signal in the component
 * and takes noWaitVisible from html.
 */
export default createElement(
  HTMLComponent,
  (element: GenericElement) => ({ deferDrawing: !!element.get_static_property('defer_drawing') }),
  (element, { deferDrawing }) => ({
    properties: {
      html: new ComponentProperty((instance) => evaluate_property(instance, 'html'), {
        fallback: '',
        noWaitVisible: !deferDrawing,
      }),
      useIframe: new ComponentProperty((instance) => evaluate_property(instance, 'useiframe'), {
        noWaitVisible: true,
      }),
    },
    styles: placedStyling(element),
  }),
);
