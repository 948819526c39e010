/** @jsxImportSource solid-js */
import { createEffect, createMemo, createRenderEffect, type JSX, onCleanup } from 'solid-js';
import { internal_navigation_handler } from '@/client/internal_navigation';
import { CLICKABLE_ELEMENT } from '@/constants/runmode';
import type { ElementInstance } from '@/core/element_instance';
import { evaluate_property, on_property_change } from '@/lang/evaluation/element_eval';
import { write_link } from '@/web/elements/link_content';
import { could_clip } from '@/web/elements/text';
import { open_outside_wrapper } from '@/web/elements/wrapper_links';
import { apply_dotdotdot, remove_dotdotdot } from '@/web/ellipsis';
import { getLink } from '../shared/links';
import { createElement, type ElementProps } from './createElement';
import { defaultEventHandlers } from './event_handlers';
import './LinkComponent.css';
import { no_selection } from './no_selection';
import { ComponentProperty, ComponentStyle } from './properties';
import { placedStyling } from './styling';

/**
 * icon and text exclude each other: showIcon decides which of them is built as a property, and the
 * other stays undefined.
 */
interface Properties extends ElementProps {
  showIcon: boolean;
  icon?: string;
  text?: string;
  useDotDotDot?: boolean;
  backgroundStyle?: string;
  verticalCenter?: boolean;
  target: '_blank' | '_self';
  rel?: 'nofollow';
  address?: string;
}

function LinkComponent(props: Properties): JSX.Element {
  const { instance, showIcon } = props;
  const is_running = instance.run_mode();
  // Only text is clipped: a link shown as an icon or with an image background never is, even with
  // useDotDotDot on.
  const is_clipped = () => !showIcon && props.backgroundStyle !== 'image' && !!props.useDotDotDot;

  // Reads the props each time it runs, so the render effect in ref writes the content anew when
  // one of them changes. The text gets a box of its own for vertical centring and, in a running
  // app, for clipping.
  const write = (node: HTMLElement) => {
    const { backgroundStyle: background_style, icon, text } = props;
    const has_box = props.verticalCenter || (is_running && props.useDotDotDot);
    write_link(node, { background_style, show_icon: showIcon, icon, text }, !!has_box);
  };
  const ref = (node: HTMLElement) => {
    props.ref(node);
    // A render effect runs at once, so the content is in the node before the clipping effect
    // further down has to work on it.
    createRenderEffect(() => write(node));
    defaultEventHandlers(node, () => instance);
    node.addEventListener('click', internal_navigation_handler);
    // What follows is for a running app only: the editor neither opens links outside their wrapper
    // nor keeps link_disabled as a state.
    if (!is_running) return;
    open_outside_wrapper(node);
    on_property_change(instance, 'link_disabled', (is_disabled) =>
      instance.state('link_disabled', is_disabled),
    );
  };
  // A memo passes on only a changed value. When a style such as the colour changes and max-height
  // stays 40px, the text isn't clipped again.
  const room = createMemo(() => props.style['max-height']);
  // When clipping is off this ends early, but it has read what is_clipped depends on and so runs
  // again once that changes. The cleanup runs before each new run and at the end of the component,
  // so the dots are taken away before they are worked out afresh. The editor cuts by letters, a
  // running app by words.
  createEffect(() => {
    if (!is_clipped()) return;
    // A text that is clipped doesn't feel that it has got more.
    room();
    apply_dotdotdot(instance, instance.edit_mode() ? 'letter' : 'words');
    onCleanup(() => remove_dotdotdot(instance));
  });
  // An empty address leaves href out altogether, because an empty href would link to the current
  // page.
  return (
    // biome-ignore lint/a11y/useAnchorContent: the author's text is written into it.
    <a
      id={props.id}
      ref={ref}
      href={props.address || undefined}
      target={props.target}
      rel={props.rel}
      style={props.style}
      classList={{
        ...props.classList,
        [CLICKABLE_ELEMENT]: true,
        'kestro-r-vertical-center': !!props.verticalCenter,
      }}
    />
  );
}

/**
 * Makes a reader for a yes/no property; a missing value counts as no.
 */
const is_on = (name: string) => (instance: ElementInstance) => !!evaluate_property(instance, name);

const words = new ComponentStyle(() => ({ 'word-break': 'break-word' }));

/**
 * Both cases set both properties, so a link that is enabled again gets its clicks back.
 */
const pointer = new ComponentStyle((instance) =>
  evaluate_property(instance, 'link_disabled')
    ? { cursor: 'not-allowed', 'pointer-events': 'none' }
    : { cursor: 'pointer', 'pointer-events': 'auto' },
);

export default createElement(
  LinkComponent,
  (element) => ({ showIcon: !!element.get_styleable_static_property('show_icon') }),
  (element, { showIcon }) => {
    // Follows the element's value of the same name.
    const follow = (name: string) =>
      new ComponentProperty((instance) => evaluate_property(instance, name));
    const opens_tab = is_on('open_in_new_tab');
    const is_unfollowed = is_on('nofollow');
    // An icon link gets no text and no useDotDotDot, and a text link gets no icon, so values that
    // wouldn't be shown aren't followed. target and rel are always one of two fixed values,
    // whatever the author's expressions give.
    return {
      properties: {
        ...(showIcon
          ? { icon: follow('icon') }
          : { text: follow('text'), useDotDotDot: new ComponentProperty(could_clip) }),
        backgroundStyle: follow('background_style'),
        verticalCenter: follow('vertical_centering'),
        target: new ComponentProperty((instance) => (opens_tab(instance) ? '_blank' : '_self')),
        rel: new ComponentProperty((instance) =>
          is_unfollowed(instance) ? 'nofollow' : undefined,
        ),
        address: new ComponentProperty((instance) => getLink(instance)),
      },
      styles: [words, no_selection, pointer, ...placedStyling(element)],
    };
  },
);
