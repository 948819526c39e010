import type { OfTypes } from '@/core/core_elements';
import { alert } from './alert';
import {
  get_element_modifications,
  type LegacyElementModification,
  set_legacy_element_modifications,
} from './element_modifications';
import { floating_group } from './floating_group';
import { google_map } from './google_map';
import { group } from './group';
import { group_focus } from './group_focus';
import { group_with_focus } from './group_with_focus';
import { html } from './html';
import { icon } from './icon';
import { image } from './image';
import { input_records } from './input_records';
import { link } from './link';
import { page } from './page';
import { popup } from './popup';
import { repeating_group } from './repeating_group';
import { shape } from './shape';
import { text } from './text';
import { video } from './video';

/** How the types are drawn on pages of the older layout, by their names. */
const records: OfTypes<LegacyElementModification> = {
  Page: page,
  Text: text,
  Icon: icon,
  Link: link,
  Image: image,
  HTML: html,
  Shape: shape,
  GoogleMap: google_map,
  Group: group,
  Popup: popup,
  Alert: alert,
  FloatingGroup: floating_group,
  GroupFocus: group_focus,
  GroupWithFocus: group_with_focus,
  ...input_records,
  Video: video,
  RepeatingGroup: repeating_group,
};

/** Before any type is built. What phones know of the types as well stays as it is. */
export function register_records(): void {
  for (const [type, record] of Object.entries(records)) {
    set_legacy_element_modifications(type, { ...get_element_modifications(type), ...record });
  }
}
