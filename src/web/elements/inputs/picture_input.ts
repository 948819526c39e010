/*
 * Shows a picture or, where there is none, a button with the placeholder, and at run time lets
 * users upload another. The address passes through `show` into the `src` box; an autorun on that
 * box and on the element's size then asks for a resized picture and draws it when it arrives.
 * Picture and button are both in the page all the time, and their opacity decides which one is
 * seen.
 */
import $ from 'jquery';
import { MAX_FILE_COMPOSER_SIZE } from '@/constants/experiments';
import { optimize_image } from '@/core/core_elements/shared/image_utils';
import { show_message_for_ios_8_upload_bug } from '@/core/core_elements/shared/sliderinputs';
import type { WebHalf } from '@/lang/contracts/element_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property, on_property_change } from '@/lang/evaluation/element_eval';
import { Box } from '@/u/shared/async/autorun';
import { decode_uri_component } from '@/u/shared/uri';
import { input_change_autorun, reset_input_div } from '@/web/inputs';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import {
  begin_version,
  download_image,
  rescale_image,
  transparent_1px_image,
} from '@/web/pictures';
import { run_uploader } from './uploads';

/** Below this width the words on the button need all of it. */
const NARROW = 80;

export const picture_input: WebHalf = {
  get_html: () => '<div></div>',
  initialize(instance) {
    instance.wait_for_visible_lite(() => fill(instance));
  },
};

function fill(instance: WebElementInstance): void {
  show_message_for_ios_8_upload_bug();
  instance.state('src_version', 0);
  const is_running = instance.run_mode();
  const is_newer = instance.element.is_responsive_v1();
  const picture = $<HTMLImageElement>('<img alt="">');
  const button = $('<button type="button" tabindex="-1" class="button_for_file_uploader">');
  if (is_newer) picture.css('object-fit', 'contain');
  reset_input_div(button);
  (instance.drawn_node as JQuery).addClass('uploads-files').append(picture, button);

  const src = Box<string | null>(null);
  // Reads `uploader`, a constant that is set further down, so nothing may call this before then.
  // The title is the bare file name: "a/my%20cat.png?x=1" gives "my cat.png".
  const show = (address: AuthorValue) => {
    src.set(address ? String(address) : null);
    const name = address && decode_uri_component(String(address)).split('?')[0]?.split('/').at(-1);
    uploader?.input.attr('title', name || null);
  };
  // The service makes the picture as large as the element is.
  instance.autorun(() => {
    const address = src.get();
    picture.css('opacity', address ? 1 : 0);
    button.css('opacity', address ? 0 : 1);
    // Pictures arrive late and perhaps out of order. One whose address is no longer the current
    // one is dropped, else an old picture could replace a newer one.
    const draw = (shown: string) => {
      if (src.dangerously_peek() === address) picture.attr('src', shown);
    };
    if (!address) {
      draw(transparent_1px_image());
      return;
    }
    // Reading both sizes here makes a resized element ask for its picture again. Where
    // `optimize_image` gives nothing, the address is used as it is.
    const [width, height] = ['width', 'height'].map((name) => evaluate_property(instance, name));
    const resized = optimize_image(address, width, height) ?? address;
    if (is_newer) {
      download_image(resized, instance, draw);
      return;
    }
    const ref_version = begin_version(instance);
    rescale_image({ src: resized, img: picture, instance, ref_version, cb: () => draw(resized) });
  });

  on_property_change(instance, 'placeholder', (text) => button.text(text ?? ''));
  on_property_change(instance, 'width', (width) => {
    if (width < NARROW) button.css('padding', 0);
  });
  const uploader = is_running
    ? run_uploader(instance, {
        show,
        parts: picture.add(button),
        accept: 'image/*',
        limit_size: !!instance.get_static_property('limit_image_width'),
        max_file_size_fn: () => MAX_FILE_COMPOSER_SIZE,
      })
    : undefined;
  // In the editor only a picture that its author has chosen is there.
  const is_known = is_running || instance.element.property('src').is_static();
  // Must stay last, since it feeds `show`, which needs `uploader`. In the editor a dynamic source
  // is passed on as null, so the button is seen there.
  input_change_autorun(instance, (address) => show(is_known ? address : null));
}
