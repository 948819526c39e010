import $ from 'jquery';
import { announce_page_events } from '@/core/core_events/announce_page_events';
import {
  default_color_tokens_to_property,
  user_color_tokens_to_property,
} from '@/lang/color_tokens';
import { on_property_change } from '@/lang/evaluation/element_eval';
import { default_font_tokens_to_property, user_font_tokens_to_property } from '@/lang/font_tokens';
import { offer_token_fonts } from '@/web/fonts';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';

/*
 * What a page does beside holding its elements, where its type's hooks draw it.
 */

const tokens = [
  default_font_tokens_to_property,
  user_font_tokens_to_property,
  default_color_tokens_to_property,
  user_color_tokens_to_property,
];

/**
 * Its workflows run, its title is that of the window, and styles know the app's fonts and colours as
 * variables.
 */
export function follow_document(instance: WebElementInstance): void {
  const { style } = document.documentElement;
  if (instance.run_mode()) {
    instance.on_destroy(announce_page_events(instance));
    on_property_change(instance, 'title', (title) => {
      if (title) document.title = title;
    });
  } else if (instance.edit_mode()) {
    on_property_change(instance, 'title', (title) => void $('.edit-date').text(title ?? ''));
    instance.autorun(offer_token_fonts);
  }
  for (const read of tokens) {
    instance.autorun(() => {
      for (const [name, value] of Object.entries(read())) style.setProperty(name, `${value}`);
    });
  }
}
