/** @jsxImportSource solid-js */
import { createEffect, createMemo, createRenderEffect, type JSX, onCleanup } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { add_internal_navigation_handlers } from '@/client/internal_navigation';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import {
  computeText,
  could_clip,
  keeps_lines,
  type WebText,
  write_text,
} from '@/web/elements/text';
import { tag_of } from '@/web/elements/text_hooks';
import { apply_dotdotdot, remove_dotdotdot } from '@/web/ellipsis';
import { createElement, type ElementProps } from './createElement';
import { defaultEventHandlers } from './event_handlers';
import { ComponentProperty, ComponentStyle } from './properties';
import { placedStyling } from './styling';

/**
 * The tag name is worked out once per element and shared by its instances; the other three are
 * followed for each instance.
 */
interface Properties extends ElementProps {
  tagName: string;
  textData: WebText;
  useDotDotDot?: boolean;
  verticalCenter?: boolean;
}

function TextComponent(props: Properties): JSX.Element {
  const { instance } = props;
  const is_running = instance.run_mode();

  // Runs in a render effect, so a change of the text or of the centering writes the node again.
  const write = (node: HTMLElement): void => {
    // Centering asks for a box in any mode, but clipping does so only in a running app.
    const has_box = props.verticalCenter || (is_running && props.useDotDotDot);
    write_text(node, props.textData, !!has_box);
    // Has to follow write_text, which puts the markup into the node that the handlers are added
    // to.
    if (is_running && props.textData.html) add_internal_navigation_handlers(node);
  };
  const ref = (node: HTMLElement): void => {
    props.ref(node);
    // A render effect runs at once, so the text is in the node before the effect below shortens
    // it.
    createRenderEffect(() => write(node));
    defaultEventHandlers(node, () => instance);
  };
  // The style changes for many reasons; the memo lets the effect below run again only when the
  // max-height has a new value.
  const room = createMemo(() => props.style['max-height']);
  // The cleanup undoes the last shortening before each new run, also when useDotDotDot has turned
  // false and the run ends early.
  createEffect(() => {
    if (!props.useDotDotDot) return;
    // A text that is clipped doesn't feel that it has got more.
    room();
    apply_dotdotdot(instance, instance.edit_mode() ? 'letter' : 'words');
    onCleanup(() => remove_dotdotdot(instance));
  });
  // Styles that come with the text win over those of the element.
  const style = () => ({ ...props.style, ...props.textData.cssStyle });
  const classes = () => ({
    ...props.classList,
    'kestro-r-vertical-center': !!props.verticalCenter,
  });
  // The editor draws a div whatever the tag. It is chosen once, since the tag doesn't change
  // during an instance's life.
  const tag = instance.edit_mode() ? 'div' : props.tagName;
  return tag === 'div' ? (
    <div id={props.id} ref={ref} style={style()} classList={classes()} />
  ) : (
    <Dynamic component={tag} id={props.id} ref={ref} style={style()} classList={classes()} />
  );
}

/**
 * Stands first in the list of styles, so the placed styling can override it.
 */
const text_box = new ComponentStyle((instance) => ({
  'white-space': keeps_lines() ? 'pre-wrap' : '',
  'word-break': 'break-word',
  overflow: instance.edit_mode() || instance.thumbnail_mode() ? 'hidden' : 'visible',
}));

export default createElement(
  TextComponent,
  (element) => ({ tagName: tag_of(element) }),
  (element) => ({
    properties: {
      textData: new ComponentProperty<WebText>(computeText, { fallback: { text: '' } }),
      useDotDotDot: new ComponentProperty(could_clip),
      verticalCenter: new ComponentProperty((instance) =>
        evaluate_property(instance, 'vertical_centering'),
      ),
    },
    styles: [text_box, ...placedStyling(element)],
  }),
);
