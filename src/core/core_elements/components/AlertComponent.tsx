/** @jsxImportSource solid-js */
import { createRenderEffect, createSignal, type JSX } from 'solid-js';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import {
  type AlertMessage,
  play_alert,
  show_pending,
  top_style,
  write_alert,
} from '@/web/elements/alert';
import { onAfterMount } from './autorun_hooks';
import { createElement, type ElementProps } from './createElement';
import { defaultEventHandlers } from './event_handlers';
import { acceptPosition, manual_position } from './manual_position';
import { ComponentProperty, ComponentStyle } from './properties';
import { basicStyling, placedStyling } from './styling';

interface Properties extends ElementProps {
  text: AuthorValue;
  verticalCenter?: boolean;
}

/** A text that comes when a workflow shows it, and goes by itself. */
function AlertComponent(props: Properties): JSX.Element {
  const { instance } = props;
  const [message, set_message] = createSignal<string>();
  // Numbers the calls of show, so that the end of one alert can tell whether another has started
  // since.
  let shows = 0;

  /** The end of an earlier message hides a later one, but leaves its text. */
  const show = (given: AlertMessage) => {
    // If a second alert starts while the first still plays, they hold 1 and 2. When the first
    // ends, 1 no longer equals shows, so the second text is kept; when the second ends, 2 equals 2
    // and the message is cleared.
    const number = ++shows;
    set_message(given.message);
    instance._display_me();
    instance._is_visible_me = true;
    instance._update_visible();
    play_alert(instance, given, () => {
      instance.drawn_node?.css('display', 'none');
      instance._hide_me();
      instance._is_visible_me = false;
      instance._update_visible();
      if (number === shows) set_message(undefined);
    });
  };

  const ref = (node: HTMLElement) => {
    props.ref(node);
    defaultEventHandlers(node, () => instance);
    // Runs again whenever the message or the author's text changes. Only an undefined message
    // falls back to the text, so an alert shown with an empty message stays empty.
    createRenderEffect(() => write_alert(instance, message() ?? props.text, props.verticalCenter));
    // In the editor the work ends here: the node stays in view with the author's text and no
    // message can show or hide it.
    if (!instance.run_mode()) return;
    // A running alert starts out of sight; the end of each showing sets the same display again.
    node.style.display = 'none';
    acceptPosition(instance);
    instance.on_message('do_show_alert', show);
    // Waits for the mount, by which time the handler for do_show_alert is in place.
    onAfterMount(() => show_pending(instance));
  };
  return (
    <div
      id={props.id}
      ref={ref}
      style={props.style}
      classList={{ ...props.classList, 'kestro-r-vertical-center': !!props.verticalCenter }}
    />
  );
}

/**
 * The static at_to_top picks one of two style lists. Attached to the top, the alert gets its outer
 * place from top_style and manual_position; otherwise placedStyling supplies it.
 */
export default createElement(
  AlertComponent,
  (element) => ({ attachToTop: !!element.get_static_property('at_to_top') }),
  (element, { attachToTop }) => ({
    properties: {
      text: new ComponentProperty((instance) => evaluate_property(instance, 'text')),
      verticalCenter: new ComponentProperty((instance) =>
        evaluate_property(instance, 'vertical_centering'),
      ),
    },
    styles: attachToTop
      ? [
          new ComponentStyle(top_style, { outerPositioning: true }),
          manual_position,
          ...basicStyling(element),
        ]
      : placedStyling(element),
  }),
);
