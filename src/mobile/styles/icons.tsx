import { type ReactNode, useRef } from 'react';
import { type HostInstance, View } from 'react-native';
import { Svg } from 'react-native-svg';
import { get_icon_set_url, type Icon } from '@/constants/icon_sets';
import type { ElementInstance } from '@/core/element_instance';
import { handleColor } from '../handleColor';
import { fixed_look } from '../hooks/look';
import { useDrawing } from './icon_files';
import { move_icon_color, move_icon_size } from './movements';
import { read, type Style, type StyleRule } from './rules';
import { Mover, type Standing, useStandingRules } from './standing';

const in_color = { fill: 'currentColor' };
const in_outline = {
  stroke: 'currentColor',
  strokeWidth: 2,
  strokeLinecap: 'round',
  strokeLinejoin: 'round',
  fill: 'none',
} as const;

interface SvgProps {
  icon: Icon;
  /** Gives the colour. */
  style: Style;
  way?: Standing['way'];
}

/** Fills its box. */
export function SvgIcon({ icon, style, way }: SvgProps) {
  const drawing = useDrawing(get_icon_set_url(icon.set, icon.variant), icon.icon);
  const svg = useRef<Svg & HostInstance>(null);
  // Once there it stays, empty while another drawing is on its way: else it would move to its colour again.
  if (!drawing && !svg.current) return null;
  return (
    <>
      <Svg
        {...(icon.set === 'feather' ? in_outline : in_color)}
        ref={svg}
        viewBox={drawing?.viewBox}
        width="100%"
        height="100%"
        // As a prop of the drawing: a phone paints what it holds in the colour of its style otherwise, which
        // no animation reaches.
        color={style.color}
      >
        {drawing?.content}
      </Svg>
      {way && <Mover way={way} view={svg} as_props />}
    </>
  );
}

export const color_style: StyleRule = {
  get: (instance) => ({ color: handleColor(read(instance, 'icon_color')) }),
  moves: {
    watched: () => ['icon_color'],
    keys: () => ['icon_color'],
    get apply() {
      return move_icon_color;
    },
  },
};

/** The colour of the element's icon, for `SvgIcon`. */
export function useIconStyle(instance: ElementInstance) {
  const { still, way } = useStandingRules(instance, color_style);
  return { style: still, way };
}

const size_style: StyleRule = {
  get(instance) {
    const size = read(instance, 'icon_size') ?? 0;
    return { width: size, height: size };
  },
  moves: {
    watched: () => ['icon_size'],
    keys: () => ['icon_size'],
    get apply() {
      return move_icon_size;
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
  const view = useRef<HostInstance>(null);
  const { still, way } = useStandingRules(instance, size_style);
  const color = useIconStyle(instance);
  return (
    <>
      <View ref={view} style={[box, still]}>
        <SvgIcon icon={icon} {...color} />
      </View>
      {way && <Mover way={way} view={view} />}
    </>
  );
}
