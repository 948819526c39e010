import type { ElementInstance } from '@/core/element_instance';
import { read, type Style, type StyleRule } from '@/mobile/styles/rules';
import { useRule } from '@/mobile/styles/transitions';

export const getPaddingStyle = (instance: ElementInstance): Style => ({
  paddingTop: read(instance, 'padding_top'),
  paddingRight: read(instance, 'padding_right'),
  paddingBottom: read(instance, 'padding_bottom'),
  paddingLeft: read(instance, 'padding_left'),
});
export const padding_style: StyleRule = { get: getPaddingStyle };
export const usePaddingStyle = (instance: ElementInstance) => useRule(instance, padding_style);

export const opacity_style: StyleRule = {
  get: (instance) => ({ opacity: (read(instance, 'opacity') ?? 100) / 100 }),
};
export const useOpacityStyle = (instance: ElementInstance) => useRule(instance, opacity_style);

export const shadow_style: StyleRule = { get: () => ({}) };
export const useBoxShadowStyle = (instance: ElementInstance) => useRule(instance, shadow_style);
