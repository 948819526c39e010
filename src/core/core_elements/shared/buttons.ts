import type { FieldRecord } from '@/lang/contracts/fields';
import type { GenericElement } from '@/lang/elements/GenericElement';

type ButtonType = 'label' | 'icon' | 'label_icon';

/** The fields of all types that show a label, an icon or both. */
export const buttonFieldNames = ({
  default_type = 'label' as ButtonType,
} = {}): Record<string, FieldRecord> => ({
  button_type: { default: default_type, no_states: true, only_edit_mode: true },
  text: { default: '...edit me...' },
  icon_placement: { default: 'left' },
  icon: { default: 'fa fa-square-o' },
  icon_size: { default: 24, in_style: true },
  icon_color: { default: 'var(--color_primary_contrast_default)', in_style: true },
  button_horiz_alignment: { default: 'center' },
  button_vert_alignment: { default: 'center' },
  button_gap: { default: 8, in_style: true },
  editor_preview_button: { no_states: true, only_edit_mode: true },
});

const shows_only_icon = (element: GenericElement) =>
  element.get_static_property('button_type') === 'icon';

/** The properties after which the editor names a button. */
export const buttonPropertiesForName = (element: GenericElement): string[] =>
  shows_only_icon(element) ? ['icon'] : ['text'];

/** For the fonts of a button: an icon has none. */
export const with_label = {
  condition: ({ element }: { element: GenericElement }) => !shows_only_icon(element),
};
