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

export * from './behaviours';
export * from './paddings';
export { ResponsiveElement } from './ResponsiveElement';
export * from './sizes';
export * from './surfaces';
export * from './texts';
