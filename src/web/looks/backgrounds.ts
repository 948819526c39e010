/*
 * Turns the background settings of an element into CSS. Background picks a fill by
 * background_style and lays its result over a set of blanks, so the outcome names the same six
 * properties whichever style is chosen. SimpleGradient goes another way: it writes straight to a
 * canvas, after asking the browser which form of the gradient it understands.
 */
import { RGB_TOKEN_ALPHA, RGBA_TOKEN } from '@/constants/color_tokens';
import type {
  ApplyDirectly,
  PropertyValues,
} from '@/core/core_elements/core_elements_utilities/web_layer';
import { optimize_image } from '@/core/core_elements/shared/image_utils';
import { type Gradient, generate_css_gradient_color } from '@/u/shared/colors';
import { type Css, quoted, writes } from './style';

type Fill = (values: PropertyValues) => Css;

const image: Fill = (values) => {
  const { background_image, repeat_background_vertical, repeat_background_horizontal } = values;
  const address = optimize_image(background_image);
  // CSS takes the horizontal value first: repeating only across gives "repeat no-repeat".
  const across = repeat_background_horizontal ? 'repeat' : 'no-repeat';
  const down = repeat_background_vertical ? 'repeat' : 'no-repeat';
  const covers = values.background_size_cover || values.crop_responsive;
  return {
    'background-color': values.background_color_if_empty_image ?? '',
    'background-image': address ? `url(${quoted(address)})` : '',
    'background-repeat': `${across} ${down}`,
    'background-position': values.center_background ? 'center' : '',
    'background-size': covers ? 'cover' : '',
    // Like the phone's, it ends where the border begins.
    'background-clip': 'padding-box',
  };
};

/**
 * Only renames the settings to what the gradient generator takes; one that is missing stays
 * undefined.
 */
export const described_gradient = (values: PropertyValues): Gradient => ({
  style: values.background_gradient_style,
  from: values.background_gradient_from,
  mid: values.background_gradient_mid,
  to: values.background_gradient_to,
  direction: values.background_gradient_direction,
  angle: values.background_gradient_custom_angle,
  shape: values.background_radial_gradient_shape,
  pos: values.background_radial_gradient_size,
  xpos: values.background_radial_gradient_xpos,
  ypos: values.background_radial_gradient_ypos,
});

const gradient: Fill = (values) => ({
  'background-image': generate_css_gradient_color(described_gradient(values)),
  'background-clip': 'padding-box',
});

/**
 * A style that isn't listed here adds nothing, which leaves all the blanks in place.
 */
const fills = new Map<unknown, Fill>([
  ['bgcolor', ({ bgcolor }) => ({ 'background-color': bgcolor ?? '' })],
  ['image', image],
  ['gradient', gradient],
]);

/**
 * A property that a fill sets belongs here too. With `bgcolor`, for example, the image, its repeat
 * and its size come out blank, and nothing of a former style is carried along.
 */
const none: Css = {
  'background-color': '',
  'background-image': '',
  'background-repeat': '',
  'background-position': '',
  'background-size': '',
  'background-clip': '',
};

/** What lies behind the content of an element, or of a page. */
const background_css: Fill = (values) => ({
  ...none,
  ...fills.get(values.background_style)?.(values),
});

export const Background = writes(background_css);

/**
 * The order matters: the last form that the browser knows wins, so the plain one goes before any
 * with a prefix.
 */
const prefixes = ['-moz-', '-webkit-', '-o-', '-ms-', ''];

/** Paints a described gradient. The browser has the last form that it knows, or else the first colour. */
export const SimpleGradient: ApplyDirectly = (description, canvas) => {
  if (!description) return;
  // A copy, so that the caller's description stays as it was even if the generator changes what it
  // is given.
  const given = { ...description } as Gradient;
  const text = generate_css_gradient_color(given, true);
  // Counts only for the fallback colour. From red to blue with direction `bottom`, a linear
  // gradient falls back to blue, a radial one to red.
  const is_swapped = /^(bottom|right)$/.test(given.direction ?? '') && text.startsWith('linear');
  const known = prefixes.map((prefix) => prefix + text).findLast(is_known_background);
  canvas.css('background', known ?? (is_swapped ? given.to : given.from) ?? '');
};

/** No browser looks into a variable before it is used, so a colour stands in its place. */
const is_known_background = (text: string): boolean =>
  CSS.supports(
    'background',
    text.replace(RGB_TOKEN_ALPHA, 'rgba(0,0,0,1)').replace(RGBA_TOKEN, 'rgba(0,0,0,1)'),
  );
