import { DefaultTheme, type Theme } from '@react-navigation/native';
import { color_property_to_rgba, color_token, is_color_token } from '@/lang/color_tokens';
import { hexToRGB, is_hex, rgba_to_array } from '@/u/shared/colors';

/** Of 255: whoever reads it sees dark letters better on a lighter colour. */
const MIDDLE = 128;

/**
 * What the platform draws around the views: the arrow back, what shows while they move, the clock in
 * the status bar. All of it has the app's colours, or a dark app would have dark signs on dark ground.
 */
export function app_theme(): Theme {
  const colour = (token: string, otherwise: string) => {
    const found = color_property_to_rgba(color_token(token, 'default'));
    return is_color_token(found) ? otherwise : found;
  };
  const { colors } = DefaultTheme;
  const background = colour('background', colors.background);
  return {
    ...DefaultTheme,
    dark: brightness(background) < MIDDLE,
    colors: {
      ...colors,
      background,
      primary: colour('primary', colors.primary),
      text: colour('text', colors.text),
      card: colour('surface', colors.card),
    },
  };
}

/** As the eye weighs the channels. */
function brightness(colour: string): number {
  const [red = 0, green = 0, blue = 0] = is_hex(colour)
    ? hexToRGB(colour)
    : (rgba_to_array(colour) ?? []).map(Number);
  return 0.299 * red + 0.587 * green + 0.114 * blue;
}
