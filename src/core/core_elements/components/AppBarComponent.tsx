/** @jsxImportSource solid-js */
import { createMemo, For, type JSX, Show } from 'solid-js';
import { SAFE_AREA_TOP } from '@/constants/mobile';
import type { ElementInstance } from '@/core/element_instance';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { getDefaultDevice } from '../shared/devices';
import './AppBarComponent.css';
import { createElement, type ElementProps } from './createElement';
import { ComponentProperty, ComponentStyle } from './properties';
import { RenderElement } from './RenderElement';
import { basicStyling } from './styling';

/**
 * Serves both as the selector of title_color and as the key under which the title reads its styles
 * from childStyles. The two must stay the same string, with its leading space.
 */
const TITLE = ' .app-bar-title';

interface Properties extends ElementProps {
  title: string;
  titleStyle: 'left' | 'center' | 'large';
  backLabel?: string;
  showBackButton: boolean;
}

/** In the editor: the bar at the top of a phone's view, below what the device keeps free. */
function AppBarComponent(props: Properties): JSX.Element {
  // A function rather than a value, so that the Show below follows a change of titleStyle.
  const is_large = () => props.titleStyle === 'large';
  // The nodes are made once here and placed by whichever branch of the Show applies. A change to
  // or from 'large' therefore moves them instead of drawing the buttons a second time.
  const leading = (
    <div class="app-bar-buttons left">
      <Show when={props.showBackButton}>
        <div class="editor-back-button">
          <svg viewBox="0 0 12 20" aria-hidden="true">
            <path d="M10 2 2 10l8 8" />
          </svg>
          <Show when={props.backLabel}>
            <span class="editor-back-label">{props.backLabel}</span>
          </Show>
        </div>
      </Show>
      <Buttons bar={props.instance} side="leading" />
    </div>
  );
  const trailing = (
    <div class="app-bar-buttons right">
      <Buttons bar={props.instance} side="trailing" />
    </div>
  );
  const title = (
    <span class="app-bar-title" style={props.childStyles[TITLE]}>
      {props.title}
    </span>
  );
  // The padding and height come after the spread and so win over whatever the element's own styles
  // say about them.
  return (
    <div
      id={props.id}
      ref={props.ref}
      style={{ ...props.style, 'padding-top': `${SAFE_AREA_TOP}px`, height: 'max-content' }}
      classList={{ ...props.classList, 'app-bar': true, [props.titleStyle]: true }}
    >
      <Show
        when={is_large()}
        fallback={
          <>
            {leading}
            {title}
            {trailing}
          </>
        }
      >
        <div class="app-bar-buttons-tray">
          {leading}
          {trailing}
        </div>
        {title}
      </Show>
    </div>
  );
}

/** Nobody else draws them: the bar's type draws its own children. */
function Buttons(props: { bar: WebElementInstance; side: 'leading' | 'trailing' }): JSX.Element {
  // A button whose type is neither 'leading' nor 'trailing' passes neither filter and is not drawn
  // in the bar.
  const buttons = createMemo(() =>
    props.bar.children.filter(
      (button) => button.get_static_property('app_bar_button_type') === props.side,
    ),
  );
  // For goes by the identity of the instances: a button that stays in the list keeps its node when
  // others come or go.
  return (
    <For each={buttons()}>
      {(instance) => {
        // Called before the button is rendered, since the bar takes over the drawing of this
        // child.
        instance.handle_individual_draw();
        return <RenderElement instance={instance} />;
      }}
    </For>
  );
}

/** On the device for which the view is designed. */
function title_style(instance: ElementInstance): Properties['titleStyle'] {
  // The bar's parent is the view, whose default size selects the device. Without a parent the
  // device lookup receives undefined.
  const view = instance.parent();
  const { os } = getDefaultDevice(view?.get_static_property('default_view_size'));
  // The operating system is part of the property's name: an os of 'ios' would read
  // title_style_ios. Each system can thus have its own title style.
  return evaluate_property(instance, `title_style_${os}`);
}

/**
 * Only a null or undefined colour gives way to the default text colour.
 */
const title_color = new ComponentStyle(
  (instance) => ({
    color: evaluate_property(instance, 'title_color') ?? 'var(--color_text_default)',
  }),
  { selector: TITLE },
);

const bottom_border = new ComponentStyle((instance) => {
  // Both must hold: with show_bottom_border on and background_style 'none' the bar still gets no
  // border.
  const has_border =
    evaluate_property(instance, 'show_bottom_border') &&
    evaluate_property(instance, 'background_style') !== 'none';
  // States 'none' outright instead of leaving the property out, so the border is settled in both
  // cases.
  return { 'border-bottom': has_border ? '1px solid #d8d8d8' : 'none' };
});

/**
 * An unset show_back_button counts as true, while an explicit false hides the button. The back
 * label stays undefined unless override_back_label is on, and then only the arrow is drawn.
 */
export default createElement(AppBarComponent, undefined, (element) => ({
  properties: {
    title: new ComponentProperty((instance) => evaluate_property(instance, 'title'), {
      fallback: '',
    }),
    titleStyle: new ComponentProperty(title_style, { fallback: 'center' }),
    showBackButton: new ComponentProperty(
      (instance) => evaluate_property(instance, 'show_back_button') ?? true,
    ),
    backLabel: new ComponentProperty((instance) =>
      evaluate_property(instance, 'override_back_label')
        ? evaluate_property(instance, 'back_label')
        : undefined,
    ),
  },
  styles: [...basicStyling(element), title_color, bottom_border],
}));
