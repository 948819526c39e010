import { StyleSheet, View } from 'react-native';
import { optimize_image } from '@/core/core_elements/shared/image_utils';
import type { ElementInstance } from '@/core/element_instance';
import { Background } from '@/core/property_applications/surfaces';
import {
  type Colors,
  LGradient,
  type LinearProps,
  type RadialProps,
  RGradient,
} from '@/platform/gradients';
import { handleColor } from '../handleColor';
import { useLook } from '../hooks/look';
import { Picture } from '../Picture';
import { getBorderRadiusAdjustments } from './borders';
import { applyBackgroundTransitions } from './movements';
import { read, type Style, type StyleRule } from './rules';
import { useRule } from './transitions';

type Filling =
  | {
      type: 'image';
      source: string | undefined;
      contentFit: 'cover' | 'none';
      contentPosition: 'center' | 'top' | 'left top';
    }
  | ({ type: 'lgradient' } & LinearProps)
  | ({ type: 'rgradient' } & RadialProps);

/** What lies behind the content of an element: the same for all its instances. */
export type BackgroundLayer = Filling & {
  /** The element's border, and how far it reaches beyond the content. */
  border: Style;
};

export type BackgroundData = BackgroundLayer & { instance: ElementInstance };

/** A view keeps its background apart, as its backdrop. */
const prefix_of = ({ element }: ElementInstance): string =>
  element.type() === 'Page' ? 'backdrop_' : '';

/** The plain colour, which is a part of the view's own style. */
export function getBackgroundStyle(instance: ElementInstance): Style {
  const prefix = prefix_of(instance);
  switch (read(instance, `${prefix}background_style`)) {
    case 'bgcolor':
      return { backgroundColor: handleColor(read(instance, `${prefix}bgcolor`)) };
    case 'image':
      return {
        backgroundColor: handleColor(read(instance, `${prefix}background_color_if_empty_image`)),
      };
    case 'none':
      return { backgroundColor: 'transparent' };
    default:
      return {};
  }
}

const backdrop_properties = Background.properties.map((name) => `backdrop_${name}`);

export const background_style: StyleRule = {
  get: getBackgroundStyle,
  moves: {
    watched: (instance) => (prefix_of(instance) ? backdrop_properties : Background.properties),
    keys: (instance) => [`${prefix_of(instance)}background_style`],
    get apply() {
      return applyBackgroundTransitions;
    },
  },
};

export const useBackgroundStyle = (instance: ElementInstance): Style =>
  useRule(instance, background_style);

/** Nothing for a plain colour. */
export function get_background_layer(instance: ElementInstance): BackgroundLayer | undefined {
  const filling = get_filling(instance);
  return filling && { ...filling, border: getBorderRadiusAdjustments(instance) };
}

function get_filling(instance: ElementInstance): Filling | undefined {
  const prefix = prefix_of(instance);
  const own = (name: string) => read(instance, prefix + name);
  switch (own('background_style')) {
    case 'image': {
      const covers = own('background_size_cover') === true || own('crop_responsive') === true;
      const centred = prefix ? 'top' : 'center';
      return {
        type: 'image',
        source: optimize_image(own('background_image')),
        contentFit: covers ? 'cover' : 'none',
        contentPosition: own('center_background') === true ? centred : 'left top',
      };
    }
    case 'gradient':
      return get_gradient(own);
    default:
      return undefined;
  }
}

const angles = new Map<unknown, number>([
  ['bottom', 0],
  ['left', Math.PI / 2],
  ['top', Math.PI],
  ['right', (3 * Math.PI) / 2],
]);

function get_gradient(own: (name: string) => ReturnType<typeof read>): Filling | undefined {
  const [first, ...more] = ['from', 'mid', 'to']
    .map((place) => handleColor(own(`background_gradient_${place}`)))
    .filter((color) => color !== undefined);
  if (first === undefined) return undefined;
  const colors: Colors = [first, more[0] ?? first, ...more.slice(1)];
  if (own('background_gradient_style') === 'radial') {
    return {
      type: 'rgradient',
      colors,
      cx: own('background_radial_gradient_xpos') ?? 50,
      cy: own('background_radial_gradient_ypos') ?? 50,
      size: own('background_radial_gradient_size') ?? 'closest-side',
      shape: own('background_radial_gradient_shape') ?? 'circle',
    };
  }
  const angle =
    angles.get(own('background_gradient_direction')) ??
    ((own('background_gradient_custom_angle') ?? 0) * Math.PI) / 180;
  return { type: 'lgradient', colors, angle };
}

export const layer_of = (instance: ElementInstance) => ({ layer: get_background_layer(instance) });

export function useBackgroundData(instance: ElementInstance): BackgroundData | undefined {
  const layer = useLook(instance, layer_of)?.layer;
  return layer && { ...layer, instance };
}

/**
 * The first child of the element's view. It reaches to the outer edge of the border and is clipped to
 * the inner one, so that its corners are those of the content.
 */
export function ElementBackground({ data }: { data: BackgroundData }) {
  return <View style={[styles.layer, data.border, styles.clipped]}>{draw_filling(data)}</View>;
}

function draw_filling(data: BackgroundData) {
  switch (data.type) {
    case 'image':
      return (
        <Picture
          style={styles.filling}
          source={data.source}
          contentFit={data.contentFit}
          contentPosition={data.contentPosition}
        />
      );
    case 'lgradient':
      return <LGradient {...data} />;
    case 'rgradient':
      return <RGradient {...data} />;
  }
}

const styles = StyleSheet.create({
  layer: { position: 'absolute', zIndex: -1 },
  clipped: { overflow: 'hidden', borderColor: 'transparent' },
  filling: { width: '100%', height: '100%' },
});
