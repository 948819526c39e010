/*
 * Puts an img node into its element once that is first seen, and runs the drawing again when a
 * property it reads changes. Each run settles which source to show, writes the styles for fit,
 * crop and height, and only then asks for the picture in the size of the element. In the editor a
 * grey text stands in for a picture whose source is not known there.
 */
import $ from 'jquery';
import { has_static_source } from '@/core/core_elements/image';
import { element_css, structure_fixed_aspect_ratio } from '@/core/core_elements/shared/image_css';
import type { WebHalf } from '@/lang/contracts/element_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property, on_property_change, pre_cache } from '@/lang/evaluation/element_eval';
import { is_fitting_height } from '@/lang/evaluation/element_props';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { corner_properties, corners_css } from '@/web/looks/borders';
import { reset_img_settings } from '@/web/pictures';
import { type Crop, crop_css, fit_of } from './picture_fit';
import { load_into } from './picture_loading';

const drawn_with = [
  'src',
  'stretch_or_rescale',
  'crop_data',
  'keep_proportion_resize',
  'editor_preview_image',
];

/** A picture, where no component draws it. */
export const image_hooks: WebHalf = {
  get_html: () => '<div></div>',
  initialize(instance) {
    const canvas = instance.drawn_node;
    if (!canvas) return;
    instance.wait_for_visible_lite(() => {
      const image = add_image(instance, canvas);
      const { load } = load_into(instance, image);
      pre_cache(instance, drawn_with);
      structure_fixed_aspect_ratio(instance, canvas);
      instance.autorun(() => draw(instance, image, load));
    });
  },
};

/** The node of the picture. In the editor a text can stand in its place. */
export function add_image(instance: WebElementInstance, canvas: JQuery): JQuery {
  const image = $('<img alt="">').css('display', 'block').appendTo(canvas);
  if (instance.run_mode()) {
    on_property_change(instance, 'alt_tag', (text) => image.attr('alt', text ?? ''));
  } else $('<div class="display_text">').appendTo(canvas);
  // The corners go on the picture itself, not on the box around it.
  on_property_change(instance, corner_properties, (values) => image.css(corners_css(values)));
  return image;
}

/** In the editor: shows from where a picture will come that only the running app knows. */
export function show_source(image: JQuery, source: AuthorValue, is_unknown: boolean): void {
  image.toggle(!is_unknown);
  image
    .siblings('.display_text')
    .toggle(is_unknown)
    .text(source ?? '')
    .css({ width: '100%', overflow: 'hidden', color: 'grey' });
}

function draw(
  instance: WebElementInstance,
  image: JQuery,
  load: ReturnType<typeof load_into>['load'],
): void {
  const { element } = instance;
  const values = Object.fromEntries(
    drawn_with.map((name) => [name, evaluate_property(instance, name)]),
  );
  const is_fixed = has_static_source(element) && !element.root_is_mobile();
  // A picture grows with its own proportions only where nothing else settles its height: no crop,
  // no fixed ratio.
  const grows = !is_fixed && !element.has_fixed_aspect_ratio() && is_fitting_height(instance);
  const example = instance.run_mode() ? undefined : values.editor_preview_image;
  const is_unknown = !instance.run_mode() && !has_static_source(element) && !example;
  if (!instance.run_mode()) show_source(image, values.src, is_unknown);
  if (is_unknown) return;

  // The example stands in only for a source that is set; with an empty source the picture is
  // cleared, example or not.
  const source = (values.src && example) || values.src;
  if (!source) {
    reset_img_settings(image);
    load(undefined);
    return;
  }
  // Only a fixed picture is cropped, and a fixed one never grows, so the height used for the crop
  // below is the real one.
  const crop: Crop | undefined = is_fixed ? values.crop_data : undefined;
  image.css({
    ...element_css(!grows),
    'object-fit': crop ? '' : (fit_of(values.stretch_or_rescale) ?? ''),
    ...(grows && { height: 'auto' }),
    ...(crop && crop_css(crop)),
  } as JQuery.PlainObject);

  // The 1 only gets a growing picture past the check for zero below; it is loaded with no height
  // at all.
  const [width, height]: number[] = [
    instance.current_width(),
    grows ? 1 : instance.current_height(),
  ];
  // The offset is a share of the height: -0.1 at a height of 200 gives -20 pixels.
  if (crop) image.css('margin-top', crop.top_offset * (height ?? 0));
  // With no size yet the styles are written, but nothing is loaded.
  if (!width || !height) return;
  const options = is_fixed && values.keep_proportion_resize ? { fit: 'crop' } : {};
  load(source, width, grows ? undefined : height, options);
}
