import type { ElementInstance } from '@/core/element_instance';
import { Background } from '@/core/property_applications';
import { handleColor } from '../handleColor';
import { useLook } from '../hooks/look';
import { read, type Style, type StyleRule } from './rules';
import { mapTransition, type TransitionData, useRule } from './transitions';

/** What lies behind an element's content. A plain colour is a part of its view's style instead. */
export type BackgroundData = { instance: ElementInstance } & (
  | {
      type: 'image';
      source: string | undefined;
      contentFit: 'cover' | undefined;
      contentPosition: 'center' | 'top' | 'left top';
      recyclingKey: string;
    }
  | { type: 'lgradient'; colors: string[]; angle: number }
  | { type: 'rgradient'; colors: string[]; cx: number; cy: number; size: string; shape: string }
);

/** A view keeps its background apart, as its backdrop. */
const prefix_of = ({ element }: ElementInstance): string =>
  element.type() === 'Page' ? 'backdrop_' : '';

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

export function applyBackgroundTransitions(style: Style, [transition]: TransitionData): Style {
  'worklet';
  return { ...style, backgroundColor: mapTransition(style.backgroundColor, transition) };
}

const backdrop_properties = Background.properties.map((name) => `backdrop_${name}`);

export const background_style: StyleRule = {
  get: getBackgroundStyle,
  moves: {
    watched: (instance) => (prefix_of(instance) ? backdrop_properties : Background.properties),
    keys: (instance) => [`${prefix_of(instance)}background_style`],
    apply: applyBackgroundTransitions,
  },
};

export const useBackgroundStyle = (instance: ElementInstance): Style =>
  useRule(instance, background_style);

export function get_background_data(_instance: ElementInstance): BackgroundData | undefined {
  return undefined;
}

const data_of = (instance: ElementInstance) => ({ data: get_background_data(instance) });

export const useBackgroundData = (instance: ElementInstance): BackgroundData | undefined =>
  useLook(instance, data_of)?.data;

/** The first child of the element's view. */
export function ElementBackground(_: { data: BackgroundData }) {
  return null;
}
