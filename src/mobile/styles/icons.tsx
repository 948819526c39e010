import type { ReactNode } from 'react';
import { View } from 'react-native';
import Animated from 'react-native-reanimated';
import { Svg } from 'react-native-svg';
import { get_icon_set_url, type Icon } from '@/constants/icon_sets';
import type { ElementInstance } from '@/core/element_instance';
import { handleColor } from '../handleColor';
import { fixed_look } from '../hooks/look';
import { useDrawing } from './icon_files';
import { MovingSvg } from './moving_svg';
import { read, type Style, type StyleRule } from './rules';
import { is_animated, mapTransition, useRule } from './transitions';

const in_color = { fill: 'currentColor' };
const in_outline = {
  stroke: 'currentColor',
  strokeWidth: 2,
  strokeLinecap: 'round',
  strokeLinejoin: 'round',
  fill: 'none',
} as const;

/** Fills its box. The style, which may be animated, gives the colour. */
export function SvgIcon({ icon, style }: { icon: Icon; style: Style }) {
  const drawing = useDrawing(get_icon_set_url(icon.set, icon.variant), icon.icon);
  if (!drawing) return null;
  const given = {
    ...(icon.set === 'feather' ? in_outline : in_color),
    viewBox: drawing.viewBox,
    width: '100%',
    height: '100%',
    children: drawing.content,
  };
  // As a prop of the drawing: a phone paints what it holds in the colour of its style otherwise, which
  // no animation reaches.
  return is_animated(style) ? (
    <MovingSvg {...given} animatedProps={style as object} />
  ) : (
    <Svg {...given} color={style.color} />
  );
}

export const color_style: StyleRule = {
  get: (instance) => ({ color: handleColor(read(instance, 'icon_color')) }),
  moves: {
    watched: () => ['icon_color'],
    keys: () => ['icon_color'],
    apply(style, [transition]) {
      'worklet';
      return { color: mapTransition(style.color, transition) };
    },
  },
};

export const useIconStyle = (instance: ElementInstance): Style => useRule(instance, color_style);

const size_style: StyleRule = {
  get(instance) {
    const size = read(instance, 'icon_size') ?? 0;
    return { width: size, height: size };
  },
  moves: {
    watched: () => ['icon_size'],
    keys: () => ['icon_size'],
    apply({ width, height }, [transition]) {
      'worklet';
      return { width: mapTransition(width, transition), height: mapTransition(height, transition) };
    },
  },
};

const box: Style = { flexShrink: 0, flexGrow: 0 };

/** Of an icon beside other content. */
export const icon_look = (instance: ElementInstance) => ({
  box: { ...box, ...size_style.get(instance) },
  color: color_style.get(instance),
});

/** An icon beside other content, as large as the element's icon size. Uses no hook. */
export function draw_icon(instance: ElementInstance, icon: Icon): ReactNode {
  const look = fixed_look(instance, icon_look);
  if (!look) return <ChangingIcon instance={instance} icon={icon} />;
  return (
    <View style={look.box}>
      <SvgIcon icon={icon} style={look.color} />
    </View>
  );
}

function ChangingIcon({ instance, icon }: { instance: ElementInstance; icon: Icon }) {
  const size = useRule(instance, size_style);
  const color = useIconStyle(instance);
  const Box = is_animated(size) ? Animated.View : View;
  return (
    <Box style={[box, size]}>
      <SvgIcon icon={icon} style={color} />
    </Box>
  );
}
