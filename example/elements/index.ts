import type { AppData } from '@/mobile/App';
import { definition as reading_list } from '../app/definition.ts';
import { type Definition, ship } from '../app/ship.ts';
import { by_id } from '../app/stored_forms.ts';
import { translation_data } from '../app/texts.ts';
import { Button } from './Button.ts';
import { Group } from './Group.ts';
import { Icon } from './Icon.ts';
import { Text } from './Text.ts';
import { view } from './view.ts';

/** One for each element type that is drawn: it shows what the type can do. */
const views = { Button, Group, Icon, Text };

const list = view(
  'Elements',
  Object.fromEntries(
    Object.keys(views).map((type) => [
      `open_${type}`,
      { type: 'Button', properties: { text: type } },
    ]),
  ),
  {
    workflows: by_id(
      ...Object.keys(views).map((type) => ({
        id: `pressed_${type}`,
        type: 'ButtonClicked',
        properties: { element_id: `open_${type}` },
        actions: {
          0: {
            id: `go_to_${type}`,
            type: 'MobileNavigate',
            properties: { element_id: type, navigation_type: 'stack' },
          },
        },
      })),
    ),
  },
);

/** An app beside the reading list, with its data: the list of the element types, and their views. */
export const definition: Definition = {
  ...reading_list,
  _id: 'elements',
  mobile_views: { Elements: list, ...views },
};

/** Opens on the view of the type, or on the list. */
export function appData(base_url: string, type = list.id): AppData {
  const { client_safe } = definition.settings as { client_safe: object };
  const settings = { client_safe: { ...client_safe, initial_mobile_view: type } };
  return { ...ship({ ...definition, settings }), base_url, translation_data };
}
