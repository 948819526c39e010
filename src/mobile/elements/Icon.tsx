/*
 * Draws an icon in a styled view and turns it while spin_icon is on. Icons that never spin get a
 * plain ElementView, which spares them the animation's hooks and shared value. Both kinds of view
 * receive the same props and children.
 */
import { type ComponentProps, useEffect, useState } from 'react';
import type { ViewStyle } from 'react-native';
import {
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withRepeat,
  withTiming,
} from 'react-native-reanimated';
import { parse_icon } from '@/constants/icon_sets';
import { opacity_style, padding_style, shadow_style } from '@/native/style_hooks';
import { useProperties } from '../hooks/watchers';
import type { NativeComponent } from '../nativeComponentRegistry';
import { background_style } from '../styles/backgrounds';
import { border_style } from '../styles/borders';
import { ElementView, element_look } from '../styles/element_look';
import { color_style, SvgIcon, useIconStyle } from '../styles/icons';
import { placement_style } from '../styles/layoutHooks';
import { can_change } from '../styles/transitions';

const look = element_look(
  padding_style,
  background_style,
  border_style,
  placement_style,
  opacity_style,
  shadow_style,
);

export const IconElement: NativeComponent = ({ instance }) => {
  const [icon_text, spins] = useProperties(instance, ['icon', 'spin_icon']);
  const icon = parse_icon(icon_text);
  const color = useIconStyle(instance);
  // Decided once, when the component is mounted. Were it to follow `spins`, the type of the view
  // would change with it and React would mount the whole icon again.
  const [may_spin] = useState(() => !!spins || can_change(instance, ['spin_icon']));
  const view = {
    instance,
    look,
    testID: instance.toUniqueString(),
    children: icon && <SvgIcon icon={icon} {...color} />,
  };
  return may_spin ? <SpinningView {...view} spins={!!spins} /> : <ElementView {...view} />;
};
IconElement.looks = [look, color_style.get];

/** In milliseconds. */
const ONE_TURN = 2000;

function SpinningView({ spins, ...view }: ComponentProps<typeof ElementView> & { spins: boolean }) {
  const angle = useSharedValue(0);
  const rotation = useAnimatedStyle(() => ({ transform: [{ rotate: `${angle.get()}deg` }] }));
  useEffect(() => {
    if (!spins) return undefined;
    // Linear easing keeps the speed even across the seam between turns. Each repeat begins again
    // at 0 degrees, which looks the same as 360, so no jump is seen; -1 repeats without end.
    const turn = withTiming(360, { duration: ONE_TURN, easing: Easing.linear });
    angle.set(withRepeat(turn, -1));
    // Setting a plain value cancels the running animation and puts the icon upright again, both
    // when spinning stops and when the view goes away.
    return () => angle.set(0);
  }, [angle, spins]);
  return <ElementView {...view} style={rotation as ViewStyle} />;
}
