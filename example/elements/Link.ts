/*
 * Shows five links on a page: to another page, to an address, with an icon, disabled, and clipped
 * to one line.
 */
import type { Elements } from '../app/stored_forms.ts';
import { page } from './view.ts';

const link = (properties: object) => ({
  type: 'Link',
  properties: { fit_height: true, min_height_css: '0px', ...properties },
});

/**
 * An inner link names its page, while outer ones set linktype to 'url' and fill url. link_clipped
 * has to turn fit_height off, because the factory turns it on and the text would otherwise wrap
 * instead of being cut.
 */
const elements: Elements = {
  link_to_page: link({ text: 'To the pictures', page: 'Image' }),
  link_outside: link({
    text: 'To [b]another site[/b], in a new tab',
    linktype: 'url',
    url: 'example.com',
    open_in_new_tab: true,
    nofollow: true,
  }),
  link_with_icon: link({
    show_icon: true,
    icon: 'fa fa-envelope-o',
    linktype: 'url',
    url: 'mailto:reader@example.com',
    font_size: 28,
  }),
  link_off: link({ text: 'Leads nowhere for now', link_disabled: true }),
  link_clipped: link({
    text: 'A link whose words are too many for the single line that they have in the page',
    fit_height: false,
    single_height: true,
    min_height_css: '20px',
    line_height: 1.2,
  }),
};

/** Phones have no links: there a press opens a view. */
export const Link_page = page('Link', elements);
