/*
 * Draws a picture once its element is visible, and again as the properties in drawn_with change. A
 * fixed source goes through draw_fixed, which applies the crop; a source that the app gives goes
 * through draw_given, which chooses between four ways to fit. Sizes of given pictures arrive
 * later, so each of those draws begins a new version, by which late answers can be told from
 * current ones.
 */
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property, pre_cache } from '@/lang/evaluation/element_eval';
import { add_image, show_source } from '@/web/elements/image';
import { type Crop, crop_css } from '@/web/elements/picture_fit';
import { load_into } from '@/web/elements/picture_loading';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import {
  begin_version,
  get_image_real_dimensions,
  is_newest,
  keep_proportions,
  rescale_image,
  reset_img_settings,
} from '@/web/pictures';
import { has_static_source } from '../../image';
import type { LegacyElementModification } from './element_modifications';

/**
 * These names are both cached ahead and read by draw, so a property that drawing newly depends on
 * belongs here.
 */
const drawn_with = ['src', 'stretch_or_rescale', 'width', 'height', 'crop_data'];

/** A picture of an older page. It fits its box, or the box takes on its height. */
export const image: LegacyElementModification = {
  register: (instance) => instance.state('src_version', 0),
  initialize(instance) {
    const canvas = instance.drawn_node;
    if (!canvas) return;
    canvas.addClass('kestro-legacy-image');
    instance.wait_for_visible_lite(() => {
      const image = add_image(instance, canvas);
      const loader = load_into(instance, image);
      pre_cache(instance, drawn_with);
      instance.autorun(() => draw(instance, image, loader));
    });
  },
  additional_data: { notify_width: keep_proportions },
};

type Loader = ReturnType<typeof load_into>;

function draw(instance: WebElementInstance, image: JQuery, loader: Loader): void {
  const { element } = instance;
  const values = Object.fromEntries(
    drawn_with.map((name) => [name, evaluate_property(instance, name)]),
  );
  const is_fixed = has_static_source(element);
  if (!instance.run_mode()) {
    show_source(image, values.src, !is_fixed);
    // Outside run mode a source that is not fixed ends here: its source is shown, but nothing is
    // loaded.
    if (!is_fixed) return;
  }
  if (!values.src) {
    reset_img_settings(image);
    loader.load(undefined);
  } else if (is_fixed) draw_fixed(instance, image, loader, values);
  else draw_given(instance, image, loader, values);
}

type Values = Record<string, AuthorValue>;

/** A picture that the author has chosen and cut. */
function draw_fixed(
  instance: WebElementInstance,
  image: JQuery,
  { load }: Loader,
  values: Values,
): void {
  const { src, width, height } = values;
  const crop: Crop | undefined = values.crop_data;
  const follows_page = instance.element.root()?.use_responsive_algorithm();
  // The crop fit is asked for only on a page with the responsive algorithm, and only if
  // keep_proportion_resize is not set.
  const is_cut = follows_page && !instance.get_static_property('keep_proportion_resize');
  reset_img_settings(image);
  if (crop) {
    // The offset is a share of the height: -0.1 with a height of 200 gives a margin of -20 pixels.
    // It stands after the spread, so it wins over a margin-top from there.
    image.css({ ...crop_css(crop), 'margin-top': crop.top_offset * height } as JQuery.PlainObject);
  }
  load(src, width, height, is_cut ? { fit: 'crop' } : {});
}

/** A picture that the app gives. What was asked for an earlier one comes to nothing. */
function draw_given(
  instance: WebElementInstance,
  image: JQuery,
  { load, make_way }: Loader,
  values: Values,
): void {
  const { src, width, height } = values;
  make_way(src);
  const version = begin_version(instance);
  const ways: Record<string, () => void> = {
    rescale: () =>
      rescale_image({
        src,
        img: image,
        instance,
        ref_version: version,
        cb: () => load(src, width, height),
      }),
    adjust_height: () =>
      get_image_real_dimensions(src, (size) => {
        // A newer draw may have begun while the size was on its way. Going on would give the box
        // the height of a picture that is no longer wanted.
        if (!is_newest(instance, version)) return;
        // A picture of 400 by 300 in a width of 200 needs 300 / 400 * 200 = 150. If a side is zero
        // or missing, the height from the properties is used and the box is not resized.
        const needed = size.width && size.height && (size.height / size.width) * width;
        if (needed) reset_img_settings(image);
        load(src, width, needed || height);
        if (needed) instance.set_height(needed);
      }),
    stretch() {
      reset_img_settings(image);
      load(src, width, height);
    },
    zoom() {
      reset_img_settings(image);
      image.css('object-fit', 'cover');
      load(src, width, height);
    },
  };
  // A value that is not among the four ways loads nothing.
  ways[values.stretch_or_rescale]?.();
}
