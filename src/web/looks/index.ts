import type { ApplyDirectly } from '@/core/core_elements/core_elements_utilities/web_layer';
import { Background, SimpleGradient } from './backgrounds';
import { Border } from './borders';
import { BoxShadow, NoSelect, Opacity, Padding, PaddingFields, Rotation, ToolTip } from './boxes';
import { Font, FontShadow, FontSpacing, PlaceholderColor } from './texts';

/**
 * What property applications write, by their names. The others tell how an element is laid out, or its
 * id, which components know for all types.
 */
export const looks: Readonly<Record<string, ApplyDirectly>> = {
  NoSelect,
  Opacity,
  Rotation,
  BoxShadow,
  PaddingFields,
  Font,
  FontShadow,
  FontSpacing,
  Border,
  PaddingText: Padding,
  Padding,
  InputPadding: Padding,
  PlaceholderColor,
  ToolTip,
  Background,
  SimpleGradient,
};
