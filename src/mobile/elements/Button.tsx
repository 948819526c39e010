/*
 * Draws a button from three looks read from its element: the box, the content (type, text, icon,
 * placement) and the text style of the label. `ButtonElement` and `ButtonView` both hand these to
 * `draw_button`, which puts what `draw_content` returns into a view with the button role.
 * `get_button_layout` feeds both the box and the label's style, so the two agree on the direction.
 * `ButtonContent` draws the same content without that view, with a label look that its caller
 * supplies.
 */
import type { ReactNode } from 'react';
import type { ViewProps } from 'react-native';
import { parse_icon } from '@/constants/icon_sets';
import type { ElementInstance } from '@/core/element_instance';
import {
  font_spacing_style,
  font_style,
  opacity_style,
  padding_style,
  rotation_style,
  shadow_style,
  text_shadow_style,
} from '@/native/style_hooks';
import { type Draw, drawn_by_looks } from '../drawn_by_looks';
import type { GestureProps } from '../elementWrapper';
import { useLook, useLooks } from '../hooks/look';
import { background_style } from '../styles/backgrounds';
import { border_style } from '../styles/borders';
import {
  draw_text,
  draw_view,
  type ElementLook,
  element_look,
  type PlainText,
  with_size,
} from '../styles/element_look';
import { draw_icon, icon_look } from '../styles/icons';
import { placement_style } from '../styles/layoutHooks';
import { read, type Style, type StyleRule } from '../styles/rules';

const button: Style = { alignItems: 'center', alignContent: 'center' };
const labelButton: Style = { alignItems: 'stretch', alignContent: 'stretch' };
const innerText: Style = { minWidth: 0 };

/**
 * A long label takes several lines there, which on phones it doesn't by itself, and a long word does,
 * which in a browser it doesn't.
 */
export const beside_icon: Style = { flexShrink: 1, minWidth: 0 };

/** Shared with whatever else shows a label, an icon or both. */
export const styles = { button, labelButton, innerText };

interface ButtonLayout {
  justifyContent: Style['justifyContent'];
  flexDirection: 'row' | 'column';
  gap: number;
}

/** How the icon and the label of a button stand to each other. */
export function get_button_layout(instance: ElementInstance): ButtonLayout {
  // Whatever is neither `icon` nor `label` counts as both, an unset type included. `draw_content`
  // judges the type the same way.
  const has_both = !['icon', 'label'].includes(read(instance, 'button_type'));
  // With `left` the result is a row that `draw_content` starts with the icon; with `bottom` it is
  // a column that ends with it.
  const is_row = has_both && ['left', 'right'].includes(read(instance, 'icon_placement'));
  const gap = read(instance, 'button_gap') ?? 0;
  // A swipe action is a column whatever the icon placement says, so a vertical alignment is read
  // in both cases.
  if (instance.element.type() === 'SwipeAction') {
    const alignment = has_both ? 'button_vert_alignment' : 'button_single_item_vert_alignment';
    return { justifyContent: read(instance, alignment), flexDirection: 'column', gap };
  }
  // A single item stands in the middle, and the alignment properties go unread.
  if (!has_both) return { justifyContent: 'center', flexDirection: 'column', gap };
  return is_row
    ? { justifyContent: read(instance, 'button_horiz_alignment'), flexDirection: 'row', gap }
    : { justifyContent: read(instance, 'button_vert_alignment'), flexDirection: 'column', gap };
}

export const useButtonLayout = (instance: ElementInstance): ButtonLayout | undefined =>
  useLook(instance, get_button_layout);

/**
 * In a column, stretching gives a lone label the whole width of the button. Other content keeps
 * its own size and is centred.
 */
const alignment_style: StyleRule = {
  get: (instance) => (read(instance, 'button_type') === 'label' ? labelButton : button),
};

const look = element_look(
  alignment_style,
  { get: get_button_layout },
  padding_style,
  placement_style,
  background_style,
  border_style,
  opacity_style,
  rotation_style,
  shadow_style,
);

export const label_base: StyleRule = {
  get(instance) {
    // Only in a row does the label share its width with the icon, so only there may it shrink. In
    // a column, `flexShrink` would act on its height.
    const { flexDirection } = get_button_layout(instance);
    return flexDirection === 'row' ? { ...innerText, ...beside_icon } : innerText;
  },
};

const label_look = element_look(label_base, font_style, font_spacing_style, text_shadow_style);

const get_content = (instance: ElementInstance) => ({
  type: read(instance, 'button_type'),
  text: read(instance, 'text'),
  icon: parse_icon(read(instance, 'icon')),
  placement: read(instance, 'icon_placement'),
});

/**
 * `draw_button` takes the results apart by position, so the order of box, content and label has to
 * stay.
 */
const looks = [look, get_content, label_look] as const;

const draw_button: Draw<typeof looks, ViewProps & GestureProps> = (
  instance,
  [found, content, label],
  view,
  key,
) => {
  const children = draw_content(instance, content, label);
  // A caller's `view` can replace the role, since it is spread after it, but not the children,
  // which come last.
  return draw_view(instance, found, { accessible: true, role: 'button', ...view, children }, key);
};

export const ButtonElement = drawn_by_looks(looks, (instance, found, _, key) =>
  draw_button(instance, found, {}, key),
);

// The look of the icon is added only here, because `draw_icon` works from the instance and
// `draw_button` has no slot for a fourth result.
ButtonElement.looks = [...looks, icon_look];

type Props = ViewProps & GestureProps & { instance: ElementInstance };

/** For types that are buttons, too. Further properties are those of its view. */
export const ButtonView = ({ instance, ...view }: Props) =>
  with_size(instance, draw_button(instance, useLooks(instance, looks), view));

interface ContentProps extends PlainText {
  instance: ElementInstance;
  /** Of the label. */
  look: ReturnType<typeof element_look>;
}

/** Label and icon, in their order. Further properties are those of the label. */
export const ButtonContent = ({ instance, look, ...label }: ContentProps) =>
  draw_content(instance, useLook(instance, get_content), useLook(instance, look), label);

function draw_content(
  instance: ElementInstance,
  content: ReturnType<typeof get_content> | undefined,
  look: ElementLook | undefined,
  label?: PlainText,
): ReactNode {
  // Without content all four are undefined: no icon is drawn, and the text gets no children.
  const { type, text, icon, placement } = content ?? {};
  const drawn_icon = type !== 'label' && icon && draw_icon(instance, icon);
  return (
    <>
      {(placement === 'top' || placement === 'left') && drawn_icon}
      {type !== 'icon' && draw_text(instance, look, { ...label, children: text })}
      {(placement === 'bottom' || placement === 'right') && drawn_icon}
    </>
  );
}
