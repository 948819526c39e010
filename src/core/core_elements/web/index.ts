import type { ElementDefinition } from '@/lang/contracts/element_definition';
import app_bar_button from '../components/AppBarButtonComponent';
import app_bar from '../components/AppBarComponent';
import button from '../components/ButtonComponent';
import group from '../components/GroupComponent';
import html from '../components/HTMLComponent';
import icon from '../components/IconComponent';
import image from '../components/ImageComponent';
import link from '../components/LinkComponent';
import page from '../components/PageComponent';
import shape from '../components/ShapeComponent';
import text from '../components/TextComponent';

/** What web pages add to the element types, by their names. */
export const web_halves: Readonly<Record<string, Partial<ElementDefinition>>> = {
  Page: { solid_component: page },
  Group: { solid_component: group },
  Text: { solid_component: text },
  Button: { solid_component: button },
  Icon: { solid_component: icon },
  AppBar: { solid_component: app_bar },
  AppBarButton: { solid_component: app_bar_button },
  Link: { solid_component: link },
  Image: { solid_component: image },
  HTML: { solid_component: html },
  Shape: { get_html: () => '<div></div>', solid_component: shape },
};
