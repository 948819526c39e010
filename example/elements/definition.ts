import { definition as reading_list } from '../app/definition.ts';
import type { Definition } from '../app/ship.ts';
import { by_id } from '../app/stored_forms.ts';
import { AppBar } from './AppBar.ts';
import { Button } from './Button.ts';
import { Group } from './Group.ts';
import { Icon } from './Icon.ts';
import { Text } from './Text.ts';
import { view } from './view.ts';

/** One for each element type that is drawn: it shows what the type can do. */
const views = { AppBar, Button, Group, Icon, Text };

const list = view(
  'Elements',
  Object.fromEntries(
    Object.keys(views).map((type) => [
      `open_${type}`,
      {
        type: 'Button',
        properties: { text: type, single_height: true, min_height_css: '48px' },
      },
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

export const first_view = list.id;
