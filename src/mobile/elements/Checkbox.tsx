/*
 * Draws a checkbox as a row with an icon and, where the input type asks for it, a label. Whether
 * it is checked is kept by the instance, not here: a tap sends `user_submit` with the opposite
 * value, and the watcher on the `value` state brings back the outcome. `ElementView` applies the
 * look of the box, while the label and the icon are drawn here and passed in as its children.
 */
import { useCallback } from 'react';
import { parse_icon } from '@/constants/icon_sets';
import { input_label } from '@/core/core_elements/shared/inputs/input_label';
import {
  font_spacing_style,
  font_style,
  opacity_style,
  padding_style,
  shadow_style,
  text_shadow_style,
} from '@/native/style_hooks';
import { useLook } from '../hooks/look';
import { useNewField } from '../hooks/new_field';
import { useProperties, useWatcher } from '../hooks/watchers';
import type { NativeComponent } from '../nativeComponentRegistry';
import { border_style } from '../styles/borders';
import { draw_text, ElementView, element_look } from '../styles/element_look';
import { draw_icon, icon_look } from '../styles/icons';
import { placement_style } from '../styles/layoutHooks';
import { read, type StyleRule } from '../styles/rules';
import { beside_icon } from './Button';

const content_place: StyleRule = {
  get: (instance) => ({
    display: 'flex',
    flexDirection: 'row',
    justifyContent: read(instance, 'checkbox_horiz_alignment'),
    alignItems: read(instance, 'checkbox_vert_alignment'),
    gap: read(instance, 'checkbox_gap'),
  }),
};

const box_look = element_look(
  padding_style,
  placement_style,
  opacity_style,
  border_style,
  shadow_style,
  content_place,
);
/**
 * The content is always a row here, so the label may shrink without the check of direction that a
 * button makes.
 */
const label_look = element_look(
  { get: () => beside_icon },
  font_style,
  font_spacing_style,
  text_shadow_style,
);

/** Which icon stands for a checked box is decided by a state of the element. */
export const CheckboxElement: NativeComponent = ({ instance }) => {
  const [type, label, icon_text, placement, disabled] = useProperties(instance, [
    'input_type',
    'label',
    'icon',
    'icon_placement',
    'disabled',
  ]);
  // Goes to `aria-label` whatever the input type is, so it is passed on also where no label is
  // drawn.
  const name = useWatcher(() => input_label(instance, 'label'), [instance]);
  useNewField(instance);
  // A state without a value counts as unchecked, so the first tap then submits `true`.
  const is_checked = !!useWatcher(() => !!instance.state('value'), [instance]);
  const look = useLook(instance, label_look);
  const parsed = parse_icon(icon_text);
  const icon = parsed && draw_icon(instance, parsed);
  // Has to change with `is_checked`: a callback from before the last change would submit the value
  // that the box already has.
  const toggle = useCallback(
    () => instance.message('user_submit', !is_checked),
    [instance, is_checked],
  );
  return (
    <ElementView
      instance={instance}
      look={box_look}
      gestureCallback={disabled ? undefined : toggle}
      gestureType="tap"
      accessible
      role="checkbox"
      aria-checked={is_checked}
      aria-disabled={!!disabled}
      aria-label={name}
      testID={instance.toUniqueString()}
    >
      {placement === 'left' && icon}
      {label && type === 'icon_label' && draw_text(instance, look, { children: label })}
      {placement === 'right' && icon}
    </ElementView>
  );
};
CheckboxElement.looks = [box_look, label_look, icon_look];
