import { register_style_property } from '@/core/style_properties';
import { NoSelect, ToolTip, UniqueID } from './behaviours';
import { InputPadding, Padding, PaddingFields, PaddingText } from './paddings';
import { ResponsiveElement } from './ResponsiveElement';
import {
  Dimensions,
  MinWidth,
  PositionOnly,
  ResponsiveContainer,
  RootSizing,
  ShortDimensions,
} from './sizes';
import { Background, Border, BoxShadow, Opacity, Rotation, SimpleGradient } from './surfaces';
import { Font, FontShadow, FontSpacing, PlaceholderColor } from './texts';

/** Plugins name them by these keys. */
export const applications = {
  NoSelect,
  Dimensions,
  Opacity,
  MinWidth,
  RootSizing,
  ResponsiveElement,
  ResponsiveContainer,
  ShortDimensions,
  PositionOnly,
  Rotation,
  BoxShadow,
  PaddingFields,
  Font,
  FontShadow,
  FontSpacing,
  Border,
  PaddingText,
  Padding,
  InputPadding,
  PlaceholderColor,
  ToolTip,
  UniqueID,
  Background,
  SimpleGradient,
};

for (const { data } of Object.values(applications)) {
  if (data.not_in_style) continue;
  for (const [name, field] of Object.entries(data.field_names)) {
    if (!field.prop_not_in_style) register_style_property(name);
  }
}

export * from './behaviours';
export * from './paddings';
export { ResponsiveElement } from './ResponsiveElement';
export * from './sizes';
export * from './surfaces';
export * from './texts';
