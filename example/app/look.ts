/** The colours of the app. Elements name them: "var(--color_soft_default)". */
const palette = {
  primary: '#6A2C55',
  primary_contrast: '#FFFFFF',
  text: '#33192B',
  surface: '#FFFDFB',
  background: '#FCF4EE',
  destructive: '#A8201A',
  success: '#1F5C57',
  alert: '#B02A1E',
};

/** Colours beyond those that every app has. */
const own_palette = {
  pressed: ['Pressed', '#4F1F40'],
  soft: ['Second line', '#735768'],
  glow: ['Evening light', '#F9DECB'],
  ribbon: ['Ribbon', '#E5432E'],
  edge: ['Edge of inputs', '#8F7085'],
  line: ['Line', '#EBD8CD'],
  chosen: ['Chosen', '#F7E7EE'],
  shadow: ['Shadow', 'rgba(74,31,56,.25)'],
} as const;

/**
 * Taken from the keys of both palettes, so a misspelled name doesn't compile.
 */
type Colour = keyof typeof palette | keyof typeof own_palette;
/**
 * `colour('soft')` gives "var(--color_soft_default)". Both palettes share these names, so a key
 * may stand in only one of them.
 */
export const colour = (name: Colour) => `var(--color_${name}_default)`;

/**
 * `title` carries the key of the font under `font_tokens_user` in its name, so the two have to
 * change together.
 */
export const fonts = {
  plain: 'var(--font_default)',
  title: 'var(--font_title_default)',
};

/** Where the app's server has the font files, by the names under which texts ask for them. */
export const app_fonts = (base_url: string) => ({
  'Figtree-Regular': `${base_url}/fonts/figtree/400Regular/Figtree_400Regular.ttf`,
  'Figtree-SemiBold': `${base_url}/fonts/figtree/600SemiBold/Figtree_600SemiBold.ttf`,
  'YoungSerif-Regular': `${base_url}/fonts/young-serif/400Regular/YoungSerif_400Regular.ttf`,
});

/**
 * `value` comes last and may replace the fields above it.
 */
const own_token = (name: string, order: number, value: object) => ({
  name,
  order,
  description: '',
  deleted: false,
  ...value,
});

/**
 * The two palettes end up in different shapes. One of `palette` becomes { default: '#6A2C55' }
 * under its name, whereas one of `own_palette` becomes a token with a name and a place: `pressed`
 * has the `order` 0, `soft` 1. That number follows from the position in `own_palette`, so a new
 * colour at its end leaves the others as they are.
 */
export const look_settings = {
  color_tokens: Object.fromEntries(
    Object.entries(palette).map(([name, rgba]) => [name, { default: rgba }]),
  ),
  color_tokens_user: {
    default: Object.fromEntries(
      Object.entries(own_palette).map(([id, [name, rgba]], order) => [
        id,
        own_token(name, order, { rgba }),
      ]),
    ),
  },
  font_tokens: { default: 'Figtree' },
  font_tokens_user: {
    default: { title: own_token('Titles', 0, { font_family: 'Young Serif' }) },
  },
  default_icon_set: 'phosphor',
};
