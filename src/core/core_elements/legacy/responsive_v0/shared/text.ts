/*
 * Writes the text of an element and, where the element stretches, sets its height to what the
 * lines need. A reactive run collects everything that the size depends on, then writes at once,
 * hides, takes the known height again or measures anew. Measuring is batched with other texts and
 * is repeated once late pictures or fonts have come. Both exported ways of applying a text share
 * this path and differ only in how they write and what they do when hidden.
 */
import $ from 'jquery';
import { PADDING_VERSION } from '@/constants/elements';
import { CUSTOM_FONT_FLAG } from '@/constants/fonts';
import { add_layout_resizing_key } from '@/core/core_elements/core_elements_utilities/layout_resizing';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { get_font_face } from '@/lang/evaluation/element_props';
import { font_token_to_font } from '@/lang/font_tokens';
import { has_bbcode } from '@/u/client/dom';
import { do_add_an_invisible_div_on_the_top } from '@/web/element_types/invisible_layer';
import { apply_text } from '@/web/elements/text';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { quoted } from '@/web/looks/style';
import { get_face_and_variant } from '@/webfonts';
import { fit_with_others } from './fitting';
import { count_font_loads } from './font_loads';
import { write_older_text } from './older_text';

export { apply_dotdotdot } from '@/web/ellipsis';

/** Whether the element grows with its text. Else the text ends with an ellipsis. */
export function text_should_stretch_vertically({ element }: WebElementInstance): boolean {
  return element.root()?.use_responsive_algorithm()
    ? !element.get_static_property('cut_off_content')
    : !!element.get_static_property('stretch_to_fit');
}

const can_shrink = ({ element }: WebElementInstance) =>
  !!element.get_static_property('shrink_if_less_high');

/** What a hidden text leaves free. */
export function set_text_height_to_invisibility_state(instance: WebElementInstance): void {
  // Zero lets what follows move up. An element that may not shrink keeps its own height.
  instance.set_height(can_shrink(instance) ? 0 : instance.element.get_height());
}

/**
 * Each of these is read again in every run, and a change in one of them makes the last measurement
 * out of date.
 */
const drawn_with = [
  'text',
  'font_size',
  'padding_vertical',
  'line_height',
  'rotation_angle',
  'link_color',
  'nofollow',
];

/** The text has a box of its own, which is as high as its lines. */
export const content_of = (canvas: JQuery): JQuery => {
  const known = canvas.children('.content');
  return known.length ? known : $('<div class="content">').appendTo(canvas);
};

type Sizing = Record<string, AuthorValue>;

/** What runtime versions do differently. */
interface Ways {
  /**
   * The block isn't always the one on the page: pictures are first loaded in a detached one.
   */
  write(instance: WebElementInstance, block: JQuery, latest: Sizing): void;
  hide(instance: WebElementInstance): void;
}

/** Shows the text, and keeps the element as high as it needs. */
export const apply_dynamic_properties_text = (instance: WebElementInstance): void =>
  show_text(instance, { write: apply_text, hide: set_text_height_to_invisibility_state });

/** The same as runtime versions up to 3 did it: a hidden text keeps its height. */
export const apply_older_text = (instance: WebElementInstance): void =>
  show_text(instance, { write: write_older_text, hide() {} });

function show_text(instance: WebElementInstance, ways: Ways): void {
  const { element } = instance;
  const canvas = instance.drawn_node;
  if (!canvas) return;
  const follows_page = !!element.root()?.use_responsive_algorithm();
  const stretches = text_should_stretch_vertically(instance);
  // The values of the last run. Steps that run later read them from here, so they write the newest
  // text and not the one they were started for.
  let latest: Sizing = {};
  // The values, as JSON, for which the text was last written to be measured, and below it the
  // height that came of it.
  let measured: string | undefined;
  let height: number | undefined;

  const write = () => ways.write(instance, content_of(canvas), latest);
  const measure = () => {
    // Turned by any other angle, the text gives no height, and the element keeps the one it has.
    const { rotation_angle: angle } = latest;
    if (angle && angle !== 180) return undefined;
    // Lines of 40 with 5 of padding and 1 of border on both sides need 52. In an element 60 high
    // that gives 60, or 52 if it may shrink.
    const needed = (content_of(canvas)[0]?.offsetHeight ?? 0) + frame_of(canvas[0]);
    return can_shrink(instance) ? needed : Math.max(needed, element.get_height());
  };
  const can_fit = () => !instance.is_animating(true) && instance.is_visible(true);

  const fit = (done: () => void) => {
    // Asked only when the batch gets to this text, as it may have been hidden or begun to animate
    // since it was queued.
    let fits = false;
    fit_with_others({
      write() {
        fits = can_fit();
        if (!fits) return;
        measured = JSON.stringify(latest);
        write();
      },
      measure: () => (fits ? measure() : undefined),
      fit(needed) {
        if (needed !== undefined) {
          height = needed;
          instance.set_height(needed);
        }
        // Also where nothing was measured, since the caller turns its key after this.
        done();
      },
    });
  };

  instance.autorun(() => {
    // Everything is read before the first return, so that a run that ends early still follows
    // these values.
    latest = Object.fromEntries(
      drawn_with.map((name) => [name, evaluate_property(instance, name)]),
    );
    // Another width breaks the lines elsewhere.
    latest.notify_width = instance.state('notify_width');
    latest.font_face = get_font_face(instance);
    // A font that arrives changes this number, and with it the JSON compared below, so the text is
    // measured again.
    latest.font_loads = count_font_loads();
    if (instance.is_animating()) return;
    if (!instance.run_mode() && !instance.responsive_mode()) {
      write();
      do_add_an_invisible_div_on_the_top(instance);
      return;
    }
    if (follows_page && element.element_version(true) < PADDING_VERSION) {
      canvas.css('padding-bottom', latest.padding_vertical ?? 0);
    }
    if (!instance.is_visible()) {
      if (stretches) ways.hide(instance);
    } else if (!stretches) {
      canvas.css('word-break', 'break-word');
      // Nothing has changed since the last measurement, as when a hidden text is shown again: its
      // height is put back without a new layout.
      write();
    } else if (JSON.stringify(latest) === measured) {
      if (height !== undefined) instance.set_height(height);
    } else {
      // Held while the height is still open, and turned when the last fitting is through.
      const key = add_layout_resizing_key();
      const font = font_of(latest);
      const begin = () =>
        fit(() =>
          wait_for_img_tags_loaded(canvas, (had_pictures) =>
            wait_for_font_loaded(font, (was_there) => {
              // What came late may have changed the lines, so a second fitting follows. If all was
              // there, the first one stands.
              if (was_there && !had_pictures) key.turn();
              else fit(() => key.turn());
            }),
          ),
        );
      // The pictures load outside the page first. Until then the canvas keeps its former content,
      // and the first measurement already knows their sizes.
      if (shows_pictures(instance, latest.text)) {
        const block = $('<div>');
        ways.write(instance, block, latest);
        wait_for_img_tags_loaded(block, begin);
      } else begin();
    }
  });
}

const shows_pictures = (instance: WebElementInstance, text: unknown): boolean =>
  typeof text === 'string' &&
  text.includes('[/img]') &&
  has_bbcode(text) &&
  !instance.get_static_property('no_bbcode');

/**
 * An empty or wordy value counts as 0, so that one of them can't turn the whole sum into NaN.
 */
const in_pixels = (text: string): number => Number.parseFloat(text) || 0;

/** What stands above and below the text. */
export function frame_of(node: HTMLElement | undefined): number {
  if (!node) return 0;
  const { paddingTop, paddingBottom, borderTopWidth, borderBottomWidth } = getComputedStyle(node);
  return [paddingTop, paddingBottom, borderTopWidth, borderBottomWidth]
    .map(in_pixels)
    .reduce((sum, size) => sum + size, 0);
}

/** As the browser wants to be asked for it. */
function font_of({ font_face, font_size }: Sizing): string | undefined {
  const { font_family } = get_face_and_variant(font_face);
  const family = font_family && (font_token_to_font(font_family) ?? font_family);
  if (!family) return undefined;
  // Gives a size and a quoted family, such as 16px "Lato", with 16 where no size is set.
  return `${font_size ?? 16}px ${quoted(family.replace(CUSTOM_FONT_FLAG, ''))}`;
}

/** Calls back with whether the font was there already. One that fails to load isn't waited for. */
export function wait_for_font_loaded(
  font: string | undefined,
  callback: (was_there: boolean) => void,
): void {
  // Without a font to ask for, or in a browser without this interface, the answer is yes and comes
  // at once.
  if (!font || document.fonts?.check(font) !== false) {
    callback(true);
    return;
  }
  const go_on = () => callback(false);
  // The same function takes success and failure, so the caller goes on in both cases.
  document.fonts.load(font).then(go_on, go_on);
}

/** Calls back with whether there was a picture to wait for. One that fails to load counts, too. */
export function wait_for_img_tags_loaded(
  target: JQuery | HTMLElement,
  callback: (had_to_wait: boolean) => void,
): void {
  // Looks only inside the target, and leaves out pictures that are complete, as no event would
  // come for them any more.
  const pictures = $(target as HTMLElement)
    .find('img')
    .toArray()
    .filter(({ complete }) => !complete);
  let missing = pictures.length;
  // Comes before this function returns. With pictures to wait for, the last load or error calls
  // back instead.
  if (!missing) callback(false);
  $(pictures).one('load error', () => {
    missing--;
    if (!missing) callback(true);
  });
}
