/*
 * Describes the link element as data. `plain_element` is spread first, so a key written after it
 * replaces the shared one of the same name as a whole, nested objects included. A link whose
 * fields were left alone has the type `pagelink` and the page `index`. What `check_parameters`
 * finds comes in through `check_for_errors`, and the look is put together from the instances in
 * `property_applications`.
 */
import { ToolTip } from '@/core/property_applications/behaviours';
import {
  after_text_padding,
  PaddingFields,
  PaddingText,
} from '@/core/property_applications/paddings';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions } from '@/core/property_applications/sizes';
import { Background, Border, BoxShadow, Opacity } from '@/core/property_applications/surfaces';
import { Font, FontShadow, FontSpacing } from '@/core/property_applications/texts';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import { check_parameters } from './shared/links';
import { font_awesome, plain_element } from './shared/plain_element';

/**
 * `data_to_send`, `add_parameters`, `keep_current_page_params`, `no_html` and `nofollow` are this
 * very object, while the other fields spread a copy of it. A write through one of the five would
 * show in all of them, so treat it as constant and spread it where a field needs a key of its own.
 */
const fixed = { no_states: true };

/** A text or an icon that leads to a page of the app, or outside. */
export const Link: ElementDefinition = {
  ...plain_element,
  category: 'visual elements',
  glyph_id: 'link',
  keyboard_shortcut: 'L',
  supported_platforms: 'web',
  can_fit_width: true,
  can_fit_height: true,
  change_cursor_style_if_clickable: false,
  use_legacy_in_editor: true,
  use_legacy_in_thumbnail: true,
  css_files: font_awesome,
  styleable_properties: { icon: false },
  check_for_errors: check_parameters,
  field_names: {
    text: { default: '...edit me...' },
    show_icon: { in_style: true, ...fixed },
    icon: { default: 'fa fa-facebook-official' },
    editor_preview_link: { no_states: true, only_edit_mode: true },
    linktype: { default: 'pagelink', ...fixed },
    page: { default: 'index', ...fixed },
    data_to_send: fixed,
    url: {},
    link_disabled: { default: false },
    open_in_new_tab: { default: false },
    add_parameters: fixed,
    url_parameters: { optional: true, ...fixed },
    keep_current_page_params: fixed,
    wrap_when_squizzed: { default: true, ...fixed },
    no_html: fixed,
    nofollow: fixed,
  },
  defaults: {
    font_alignment: 'left',
    font_color: '#4083a9',
    width: 150,
    height: 20,
    min_width: 80,
    use_max_width: true,
    max_width: 120,
  },
  property_applications: [
    new Dimensions(),
    new Font(),
    new FontShadow(),
    new FontSpacing(),
    new PaddingText(),
    new PaddingFields(after_text_padding),
    new Border(),
    new BoxShadow(),
    new Background(),
    new ResponsiveElement(),
    new ToolTip(),
    new Opacity(),
  ],
  properties_for_new: { fit_width: true, single_width: false, min_width_css: '60px' },
};
