/*
 * Draws a text element as a box view with its text inside. The box's look, the computed content
 * and the text's look reach one draw function, which picks between two ways: plain text is drawn
 * there directly, while text with BBcode goes to a component that reads its font and styles by
 * itself.
 */
import { computeText, type NativeText } from '@/core/core_elements/shared/text';
import type { ElementInstance } from '@/core/element_instance';
import {
  font_spacing_style,
  font_style,
  opacity_style,
  padding_style,
  rotation_style,
  shadow_style,
  text_shadow_style,
} from '@/native/style_hooks';
import { drawn_by_looks } from '../drawn_by_looks';
import { useLook } from '../hooks/look';
import { background_style } from '../styles/backgrounds';
import { border_style } from '../styles/borders';
import { draw_text, draw_view, element_look } from '../styles/element_look';
import { placement_style } from '../styles/layoutHooks';
import { read, type Style, type StyleRule } from '../styles/rules';
import { BBcodeToNative, type OuterFontStyle } from './BBcodeToNative';

/**
 * Only an exact true centers the text; with another value the key stays undefined and the default
 * of the view holds.
 */
const content_place: StyleRule = {
  get: (instance) => ({
    justifyContent: read(instance, 'vertical_centering') === true ? 'center' : undefined,
  }),
};

const box_look = element_look(
  { get: () => ({ overflow: 'hidden' }) },
  placement_style,
  background_style,
  border_style,
  padding_style,
  opacity_style,
  rotation_style,
  shadow_style,
  content_place,
);

/**
 * Shared by both ways of drawing, so a rule added here reaches plain and formatted text alike.
 */
const text_styles = [font_style, font_spacing_style, text_shadow_style];
const text_look = element_look(...text_styles);
const get_text_style = (instance: ElementInstance): Style[] =>
  text_styles.map((rule) => rule.get(instance));

const get_content = (instance: ElementInstance): NativeText => computeText(instance, true);

const get_font_record = (instance: ElementInstance): OuterFontStyle => ({
  fontFamily: read(instance, 'font_family') ?? '',
  fontWeight: read(instance, 'font_weight') ?? 'regular',
  fontSize: read(instance, 'font_size') ?? 0,
});

export const TextElement = drawn_by_looks(
  [box_look, get_content, text_look],
  (instance, [box, content, look], _, key) => {
    // Absent content or a null text becomes an empty string rather than the word "undefined", and
    // a number such as 5 becomes "5".
    const text = `${content?.text ?? ''}`;
    const children = content?.apply_bbcode_transform ? (
      <FormattedText instance={instance} source={text} />
    ) : (
      draw_text(instance, look, { testID: instance.toUniqueString(), children: text })
    );
    return draw_view(instance, box, { children }, key);
  },
);

/** Its style is set at once, whatever transitions the element has. */
function FormattedText({ instance, source }: { instance: ElementInstance; source: string }) {
  const font = useLook(instance, get_font_record);
  const style = useLook(instance, get_text_style);
  // Without a font record nothing is drawn, since the BBcode component needs one to start from.
  return font && <BBcodeToNative source={source} font={font} style={style} />;
}
