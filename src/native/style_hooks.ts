/*
 * Turns the stored properties of an element into React Native styles. A rule pairs a `get`, which
 * reads the properties, with optional `moves`, which name the properties that have transitions,
 * and a thin hook hands the rule to `useRule`. Two hooks work without a rule, since their result
 * depends on more than the element: one adds the insets of the screen to the paddings, the other
 * asks a function whether a placeholder is showing.
 */
import type { ElementInstance } from '@/core/element_instance';
import { shadow_of_level } from '@/core/property_applications/shadows';
import { handleColor } from '@/mobile/handleColor';
import { useLook } from '@/mobile/hooks/look';
import { useWatcher } from '@/mobile/hooks/watchers';
import { get_font } from '@/mobile/styles/fonts';
import { movement_of } from '@/mobile/styles/movements';
import { type Moves, read, type Style, type StyleRule } from '@/mobile/styles/rules';
import { useRule } from '@/mobile/styles/transitions';

/** Each key of the style moves with the transition of its property. */
function each_moves(keys: readonly (keyof Style)[], properties: readonly string[]): Moves {
  // Made when `apply` is first read and then kept, so every later read gets the same movement.
  // Style keys and property names are separate lists: `movement_of` gets `paddingTop`, while
  // `watched` and `keys` answer with `padding_top`.
  let apply: Moves['apply'] | undefined;
  return {
    watched: () => properties,
    keys: () => properties,
    get apply() {
      apply ??= movement_of(keys);
      return apply;
    },
  };
}

/**
 * One object shared by all who have no style to give, so nobody may write into it.
 */
const nothing: Style = {};

export const getPaddingStyle = (instance: ElementInstance): Style => ({
  paddingTop: read(instance, 'padding_top'),
  paddingRight: read(instance, 'padding_right'),
  paddingBottom: read(instance, 'padding_bottom'),
  paddingLeft: read(instance, 'padding_left'),
});
export const padding_style: StyleRule = {
  get: getPaddingStyle,
  moves: each_moves(
    ['paddingTop', 'paddingRight', 'paddingBottom', 'paddingLeft'],
    ['padding_top', 'padding_right', 'padding_bottom', 'padding_left'],
  ),
};
export const usePaddingStyle = (instance: ElementInstance): Style =>
  useRule(instance, padding_style);

export const non_bottom_padding_style: StyleRule = {
  // The bottom has to be overridden after the spread, which has just set it.
  get: (instance) => ({ ...getPaddingStyle(instance), paddingBottom: undefined }),
};
export const useNonBottomPaddingStyle = (instance: ElementInstance): Style =>
  useRule(instance, non_bottom_padding_style);

type PaddingKey = 'paddingTop' | 'paddingRight' | 'paddingBottom' | 'paddingLeft';
interface Insets {
  top: number;
  right: number;
  bottom: number;
  left: number;
}
const INSETS = {
  paddingTop: 'top',
  paddingRight: 'right',
  paddingBottom: 'bottom',
  paddingLeft: 'left',
} as const;
/**
 * The top is left out, so a caller who wants it covered must name it; the result holds only the
 * keys that were asked for.
 */
const at_the_bottom: readonly PaddingKey[] = ['paddingBottom', 'paddingLeft', 'paddingRight'];

/** The element's own paddings, with what the screen covers of the element. */
export function useSafeAreaStyle(
  instance: ElementInstance,
  insets: Insets | undefined,
  keys: readonly PaddingKey[] = at_the_bottom,
): Style {
  const own = useLook(instance, getPaddingStyle) ?? nothing;
  // An own bottom padding of 16 and an inset of 34 give 50. Whatever is unset counts as 0, so each
  // key asked for gets a value even before there are insets.
  return Object.fromEntries(
    keys.map((key) => [key, ((own[key] as number) ?? 0) + (insets?.[INSETS[key]] ?? 0)]),
  );
}

/** Given in percent. */
export const opacity_style: StyleRule = {
  // An unset opacity means 100 and gives 1, a stored 40 gives 0.4, and a stored 0 stays 0 because
  // only null and undefined fall back.
  get: (instance) => ({ opacity: (read(instance, 'opacity') ?? 100) / 100 }),
  moves: each_moves(['opacity'], ['opacity']),
};
export const useOpacityStyle = (instance: ElementInstance): Style =>
  useRule(instance, opacity_style);

export const shadow_style: StyleRule = {
  get(instance) {
    if (!read(instance, 'boxshadow_enable')) return { boxShadow: undefined };
    const { horizontal, vertical, blur, spread } = shadow_of_level(
      read(instance, 'elevation_level'),
    );
    // Without the fallback, a missing colour would be written into the shadow as the word
    // "undefined".
    const color = handleColor(read(instance, 'boxshadow_color')) ?? 'transparent';
    return { boxShadow: `${horizontal}px ${vertical}px ${blur}px ${spread}px ${color}` };
  },
};
export const useBoxShadowStyle = (instance: ElementInstance): Style =>
  useRule(instance, shadow_style);

export const rotation_style: StyleRule = {
  get(instance) {
    const angle = read(instance, 'rotation_angle');
    // An angle of 0 or none gives no `transform` key at all; 45 gives `45deg`.
    return angle ? { transform: [{ rotate: `${angle}deg` }] } : {};
  },
};
export const useRotationStyle = (instance: ElementInstance): Style =>
  useRule(instance, rotation_style);

export function getFontStyle(instance: ElementInstance): Style {
  const bold = !!read(instance, 'bold');
  const italic = !!read(instance, 'italic');
  // The weight is passed as text, and an unset one as an empty text rather than the word
  // "undefined".
  return {
    ...get_font(read(instance, 'font_family') ?? '', `${read(instance, 'font_weight') ?? ''}`, {
      bold,
      italic,
    }),
    fontSize: read(instance, 'font_size'),
    color: handleColor(read(instance, 'font_color')),
    textAlign: read(instance, 'font_alignment'),
    textDecorationLine: read(instance, 'underline') ? 'underline' : undefined,
  };
}
/**
 * Of all that `get` returns, only the size and the colour are given a movement.
 */
export const font_style: StyleRule = {
  get: getFontStyle,
  moves: each_moves(['fontSize', 'color'], ['font_size', 'font_color']),
};
export const useFontStyle = (instance: ElementInstance): Style => useRule(instance, font_style);

/** `shows_placeholder` may be made anew whenever its answer changes. */
export function useFontWithPlaceholderStyle(
  instance: ElementInstance,
  shows_placeholder: () => boolean,
): Style {
  // The placeholder's colour is spread last and so replaces the font's own; while no placeholder
  // shows, spreading `false` adds nothing.
  const font = () => ({
    ...getFontStyle(instance),
    ...(shows_placeholder() && { color: handleColor(read(instance, 'placeholder_color')) }),
  });
  return useWatcher(font, [instance, shows_placeholder]) ?? nothing;
}

/**
 * With a font size of 16, a line height of 1.5 becomes 24. Without a font size the product is 0,
 * which is turned into undefined so that the lines don't collapse.
 */
export const font_spacing_style: StyleRule = {
  get(instance) {
    const lines = read(instance, 'line_height');
    return {
      letterSpacing: read(instance, 'letter_spacing'),
      // A multiple of the letters' size.
      lineHeight: lines ? lines * (read(instance, 'font_size') ?? 0) || undefined : undefined,
    };
  },
};
export const useFontSpacingStyle = (instance: ElementInstance): Style =>
  useRule(instance, font_spacing_style);

export const text_shadow_style: StyleRule = {
  get(instance) {
    if (!read(instance, 'textshadow')) return nothing;
    // The offset needs both of its numbers, so an unset direction becomes 0, while radius and
    // colour may stay undefined.
    return {
      textShadowOffset: {
        width: read(instance, 'textshadow_horizontal') ?? 0,
        height: read(instance, 'textshadow_vertical') ?? 0,
      },
      textShadowRadius: read(instance, 'textshadow_blur'),
      textShadowColor: handleColor(read(instance, 'textshadow_color')),
    };
  },
};
export const useTextShadowStyle = (instance: ElementInstance): Style =>
  useRule(instance, text_shadow_style);
