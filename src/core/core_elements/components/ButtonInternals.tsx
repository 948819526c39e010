/** @jsxImportSource solid-js */
import type { JSX } from 'solid-js';
import { type Icon, parse_icon } from '@/constants/icon_sets';
import type { ElementInstance } from '@/core/element_instance';
import { appquery } from '@/lang/appquery';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import './ButtonInternals.css';
import type { ElementParts, ElementProps } from './createElement';
import type { StyleRecord } from './css_text';
import { IconItemComponent } from './IconItemComponent';
import { no_selection } from './no_selection';
import { ComponentProperty, ComponentStyle } from './properties';

export type ButtonType = 'label' | 'icon' | 'label_icon';

export const ICON_CLASS = 'icon-item';
export const LABEL_CLASS = 'label-item';
/**
 * The leading space makes it a descendant selector. The same string is also the key into
 * childStyles, so the style definitions and the markup have to share this constant.
 */
export const ICON_SELECTOR = ` .${ICON_CLASS}`;
export const LABEL_SELECTOR = ` .${LABEL_CLASS}`;

export interface ButtonProperties extends ElementProps {
  buttonType: ButtonType;
  text: string;
  iconPlacement: 'left' | 'top' | 'right' | 'bottom';
  icon?: Icon;
  icon_transition_style?: string;
}

/** Icon and label, in their order. */
export function ButtonInternals(props: ButtonProperties): JSX.Element {
  // A plain label never has an icon, whatever its placement says. Otherwise the placement decides
  // the order in the document: 'left' and 'top' come before the label, 'right' and 'bottom' after
  // it.
  const icon_at = (...places: ButtonProperties['iconPlacement'][]) =>
    props.buttonType !== 'label' && places.includes(props.iconPlacement);
  return (
    <>
      {icon_at('left', 'top') && <ButtonIcon {...props} />}
      {props.buttonType === 'label' && props.text}
      {props.buttonType === 'label_icon' && (
        <span class={LABEL_CLASS} style={props.childStyles[LABEL_SELECTOR]}>
          {props.text}
        </span>
      )}
      {icon_at('right', 'bottom') && <ButtonIcon {...props} />}
    </>
  );
}

/**
 * The transition is written after the child styles and wins over one given there. It stays
 * undefined for a component that supplies no icon_transition_style, as the app bar's button does.
 */
const ButtonIcon = (props: ButtonProperties) => (
  <span
    class={ICON_CLASS}
    style={{ ...props.childStyles[ICON_SELECTOR], transition: props.icon_transition_style }}
  >
    <IconItemComponent icon={props.icon} />
  </span>
);

/** What every element shows and how it looks that has an icon, a label or both. */
export function buttonProperties(element: GenericElement, forced_type?: ButtonType): ElementParts {
  // A forced type wins over the author's choice, and 'label' stands in when neither exists. Both
  // the buttonType property and the arrangement go through here, so they cannot disagree.
  const type_of = (instance: ElementInstance): ButtonType =>
    forced_type ?? evaluate_property(instance, 'button_type') ?? 'label';
  const is_swiped = element.type() === 'SwipeAction';
  const follow = (name: string, fallback: unknown) =>
    new ComponentProperty((instance) => evaluate_property(instance, name), { fallback });

  return {
    properties: {
      buttonType: new ComponentProperty(type_of, { fallback: 'label' }),
      text: new ComponentProperty(shown_label, { fallback: '' }),
      iconPlacement: follow('icon_placement', 'left'),
      icon: new ComponentProperty((instance) => parse_icon(evaluate_property(instance, 'icon'))),
    },
    styles: [
      no_selection,
      icon_box,
      label_box,
      new ComponentStyle((instance) => arrangement(instance, type_of(instance), is_swiped)),
    ],
  };
}

/** In the editor an example may stand for a label that the app works out. */
function shown_label(instance: ElementInstance): string {
  // A text counts as worked out only if it is not static and the app's version has reached
  // PREVIEW_VERSION: at 20 the example is ignored, at 21 it is used.
  const is_worked_out = () =>
    !instance.element.property('text').is_static() &&
    appquery.get_public_setting('kestro_version') >= PREVIEW_VERSION;
  // The tests run from left to right, so a running app never evaluates the example.
  const example =
    !instance.run_mode() && is_worked_out() && evaluate_property(instance, 'editor_preview_button');
  // An empty example counts as none, and the real text is shown instead.
  return example || evaluate_property(instance, 'text');
}
const PREVIEW_VERSION = 21;

const icon_box = new ComponentStyle(
  (instance) => {
    // Only an unset size becomes 16; a size of 0 is kept. The colour goes the same way, from
    // icon_color to font_color to the theme's contrast colour.
    const size = evaluate_property(instance, 'icon_size') ?? 16;
    return {
      width: size,
      height: size,
      color:
        evaluate_property(instance, 'icon_color') ??
        evaluate_property(instance, 'font_color') ??
        'var(--color_primary_contrast_default)',
      'flex-shrink': '0',
      'font-size': '0px',
    };
  },
  { selector: ICON_SELECTOR },
);

/**
 * As an item of a flex box a label would not shrink below its content by default; a minimum width
 * of 0 lets it do so beside the icon.
 */
const label_box = new ComponentStyle(
  (instance) => ({
    'min-width': '0px',
    'text-align': evaluate_property(instance, 'font_alignment'),
  }),
  { selector: LABEL_SELECTOR },
);

/** How icon and label stand to each other. */
function arrangement(instance: ElementInstance, type: ButtonType, is_swiped: boolean): StyleRecord {
  // A label by itself has nothing to be arranged with, so it adds no flex styles. In a swipe
  // action it still goes on, because its alignment comes from properties of its own.
  if (type === 'label' && !is_swiped) return {};
  const read = (name: string) => evaluate_property(instance, name);
  // Only the axis is decided here. Whether the icon comes first is already settled by the order in
  // the document, so no reversed direction is needed.
  const is_column = ['top', 'bottom'].includes(read('icon_placement'));
  const alignment = () => {
    if (is_swiped) {
      // An icon or a label without the other reads the alignment for single items; the two
      // together read button_vert_alignment.
      const stands_alone = type !== 'label_icon';
      return read(stands_alone ? 'button_single_item_vert_alignment' : 'button_vert_alignment');
    }
    // A lone icon is centred, whatever alignment the author set for icon and label together.
    if (type === 'icon') return 'center';
    // The result goes into justify-content, which works along the main axis. With the icon at
    // 'top' that axis is vertical, so the vertical alignment is read; with 'left' it is the
    // horizontal one.
    return read(is_column ? 'button_vert_alignment' : 'button_horiz_alignment');
  };
  return {
    'flex-direction': is_column ? 'column' : 'row',
    gap: read('button_gap') ?? 0,
    'align-items': 'center',
    'justify-content': alignment(),
  };
}
