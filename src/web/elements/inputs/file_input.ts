/*
 * Shows an upload field: the placeholder while it is empty, otherwise the name of the file in its
 * value. In run mode an uploader is attached, and it reports through the same show function that
 * the value's autorun uses, so both paths write one text node. Outside run mode there is no
 * uploader and only the text is kept up.
 */
import $ from 'jquery';
import { show_message_for_ios_8_upload_bug } from '@/core/core_elements/shared/sliderinputs';
import type { WebHalf } from '@/lang/contracts/element_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property, on_property_change } from '@/lang/evaluation/element_eval';
import { or_throw } from '@/lib';
import { Box } from '@/u/shared/async/autorun';
import { decode_uri_component } from '@/u/shared/uri';
import { input_change_autorun } from '@/web/inputs';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { run_uploader } from './uploads';

/**
 * Decimal megabytes: a max_size of 5 allows 5,000,000 bytes.
 */
const MEGABYTE = 1000 * 1000;

/** Before this runtime version, who disabled an uploader ended its upload. */
const UPLOADS_GO_ON = 29;

export const file_input: WebHalf = {
  get_html: () => '<div></div>',
  initialize(instance) {
    instance.wait_for_visible_lite(() => fill(instance));
  },
};

function fill(instance: WebElementInstance): void {
  show_message_for_ios_8_upload_bug();
  const canvas = (instance.drawn_node as JQuery).addClass('uploads-files');
  const text = $('<div class="file-input-text">').appendTo(canvas);
  const is_empty = Box(true);
  instance.autorun(() => {
    // The placeholder is written only while the field is empty, so a later change to it can't
    // overwrite a file name.
    if (is_empty.get()) text.text(evaluate_property(instance, 'placeholder') ?? '');
  });
  const show = (address: AuthorValue) => {
    is_empty.set(!address);
    // The name is the last part of the address, decoded: "a/b/My%20file.pdf" gives "My file.pdf".
    // An address ending in a slash gives no name and leaves the text as it was.
    const name = address ? decode_uri_component(String(address).split('/').at(-1) ?? '') : null;
    if (name) text.text(name);
    uploader?.input.attr('title', name);
  };
  const uploader = instance.run_mode()
    ? run_uploader(instance, {
        show,
        parts: text,
        has_progress: true,
        max_file_size_fn: () => (evaluate_property(instance, 'max_size') || 0) * MEGABYTE,
      })
    : undefined;
  // This must come after the uploader is assigned, because show reads that constant and would
  // throw before then.
  input_change_autorun(instance, show);
  if (!uploader) return;
  instance.on_message('cancel_upload', uploader.cancel);
  if (or_throw().kestro_version() >= UPLOADS_GO_ON) return;
  on_property_change(instance, 'disabled', (is_disabled) => {
    // Only an upload under way is cancelled; disabling an idle field does nothing here.
    if (is_disabled && instance.state('loading')) uploader.cancel();
  });
}
