/** @jsxImportSource solid-js */
import { type JSX, Show } from 'solid-js';
import { type Icon, parse_icon } from '@/constants/icon_sets';
import { CLICKABLE_ELEMENT } from '@/constants/runmode';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { LUID } from '@/u/shared/ids';
import { is_checked } from '@/web/elements/inputs/checked';
import { createElement, type ElementProps } from './createElement';
import { createInputChange } from './createInputChange';
import { defaultEventHandlers } from './event_handlers';
import { IconItemComponent } from './IconItemComponent';
import { ComponentProperty, ComponentStyle } from './properties';
import { placedStyling } from './styling';

export const ICON_CLASS = 'icon-item';
/**
 * Both the selector of icon_style and the key by which the icon finds its styles in childStyles.
 */
export const ICON_SELECTOR = ` .${ICON_CLASS}`;

interface Properties extends ElementProps {
  /**
   * Takes effect only while the app runs; in the editor the box is never disabled.
   */
  isDisabled?: boolean;
  /**
   * Matters only on a phone's view, where the label is drawn for 'icon_label' alone. Elsewhere the
   * label is shown whatever this says.
   */
  inputType?: string;
  label?: string;
  icon?: Icon;
  /**
   * Compared with 'left' and 'right' only, so any other value draws no icon.
   */
  iconPlacement?: string;
}

/** A box with its label; on the views of a phone, which only the editor draws here, an icon with one. */
function CheckboxComponent(props: Properties): JSX.Element {
  const { instance } = props;
  const is_running = instance.run_mode();
  const is_on_phone = instance.element.root_is_mobile();
  // Ties the label to the box through its for attribute, so that a press on the label toggles the
  // box. It has to differ for each checkbox drawn, since the same element may appear many times.
  const id = LUID();

  const run = (box: HTMLInputElement) => {
    // Carries the value into the box in the editor as well as in a running app. Setting checked
    // from code fires no change event, so this does not come back as a user_submit.
    createInputChange(instance, (value) => {
      box.checked = is_checked(value);
    });
    // From here on the box reports to the instance, which the editor does not want: there it gets
    // no focus states and submits nothing.
    if (!is_running) return;
    instance.on_message('set_focus', () => box.focus());
    box.addEventListener('focus', () => instance.state('is_focused', true));
    box.addEventListener('blur', () => instance.state('is_focused', false));
    // Fires once the box has already changed, so checked holds the new state that is submitted.
    box.addEventListener('change', () => instance.message('user_submit', box.checked));
  };
  // Called once for each side of the label; at most one of the two calls draws, because the
  // placement can equal only one of them.
  const icon = (placement: string) => (
    <Show when={is_on_phone && props.iconPlacement === placement}>
      <span class={ICON_CLASS} style={props.childStyles[ICON_SELECTOR]}>
        <IconItemComponent icon={props.icon} />
      </span>
    </Show>
  );
  return (
    <div
      id={props.id}
      ref={(node) => {
        // The ref of createElement has to be passed on, since this component takes the ref of the
        // node for itself.
        props.ref(node);
        defaultEventHandlers(node, () => instance);
      }}
      classList={{ ...props.classList, 'checkbox-box': true, [CLICKABLE_ELEMENT]: is_running }}
      style={is_on_phone ? { ...props.style, display: 'flex' } : props.style}
    >
      <input
        type="checkbox"
        id={id}
        ref={run}
        disabled={is_running && !!props.isDisabled}
        style={{
          display: is_on_phone ? 'none' : undefined,
          ...props.childStyles[' input'],
          'background-color': 'white',
        }}
      />
      <label for={id} style={props.childStyles[' label']}>
        {icon('left')}
        <Show when={!is_on_phone || props.inputType === 'icon_label'}>{props.label}</Show>
        {icon('right')}
      </label>
    </div>
  );
}

/**
 * The loose comparison catches both null and undefined, which leave the style unset. A size of 0
 * is kept and gives '0px', and 24 gives '24px'.
 */
const pixels = (size: unknown): string | undefined => (size == null ? undefined : `${size}px`);

const icon_style = new ComponentStyle(
  (instance) => {
    // Away from a phone's view no icon is drawn, so there is nothing to style.
    if (!instance.element.root_is_mobile()) return {};
    // An unset size becomes 24, but 0 is kept. The colours below use || instead, so an empty
    // colour also gives way to the next one.
    const size = pixels(evaluate_property(instance, 'icon_size') ?? 24);
    return {
      width: size,
      height: size,
      color:
        evaluate_property(instance, 'icon_color') ||
        evaluate_property(instance, 'font_color') ||
        'var(--color_text_default)',
      'flex-shrink': '0',
      'font-size': '0px',
    };
  },
  { selector: ICON_SELECTOR },
);

/**
 * On a phone's view the label is itself the flex box that holds icon and text, so alignment and
 * gap belong here and not on the outer node. Elsewhere it adds nothing.
 */
const label_style = new ComponentStyle(
  (instance) =>
    instance.element.root_is_mobile()
      ? {
          display: 'flex',
          width: '100%',
          'align-items': evaluate_property(instance, 'checkbox_vert_alignment'),
          'justify-content': evaluate_property(instance, 'checkbox_horiz_alignment'),
          'column-gap': pixels(evaluate_property(instance, 'checkbox_gap')),
        }
      : {},
  { selector: ' label' },
);

const property = (name: string) =>
  new ComponentProperty((instance) => evaluate_property(instance, name));

/**
 * Unlike the properties of a button these have no fallback, so the component has to cope with
 * undefined for each of them.
 */
export default createElement(CheckboxComponent, undefined, (element) => ({
  properties: {
    isDisabled: property('disabled'),
    inputType: property('input_type'),
    label: property('label'),
    icon: new ComponentProperty((instance) => parse_icon(evaluate_property(instance, 'icon'))),
    iconPlacement: property('icon_placement'),
  },
  styles: [...placedStyling(element), icon_style, label_style],
}));
