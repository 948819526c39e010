/*
 * Builds the field records that inputs have in common, and the look that text inputs start with.
 * Some records come from functions, so each call gives a new outer object, and the record for text
 * inputs spreads two of those into one constant. The border defaults are made for five suffixes,
 * the empty one among them, and spread into the look in the same way.
 */
import type { FieldRecord } from '@/lang/contracts/fields';

type Fields = Record<string, FieldRecord>;

/**
 * Several entries below hold this very object and the others spread it, so a change to it at run
 * time would reach `information`, `bind_field` and `character_limit` together.
 */
const fixed = { no_states: true };

export const get_disabled_field_name = (): Fields => ({ disabled: { default: false } });

export const get_auto_binding_field_names = (): Fields => ({
  auto_binding: { default: false, ...fixed },
  information: fixed,
  bind_field: fixed,
  show_alert_on_sucess: fixed,
  alert_element: { optional: true, ...fixed },
  alert_message: { optional: true, ...fixed },
});

export const additional_field_names_for_text_inputs: Fields = {
  mandatory: {},
  limit_number_of_characters: { default: false, ...fixed },
  character_limit: fixed,
  ...get_disabled_field_name(),
  ...get_auto_binding_field_names(),
};

/** In millions of bytes. */
export const get_max_file_size_field_name = (): Fields => ({ max_size: { default: 50 } });

export const get_file_upload_condition_field_name = (): Fields => ({ file_upload_condition: {} });

/** The same border on all sides together and on each of them. */
export const border_defaults = (
  border: Record<'style' | 'width' | 'color' | 'roundness', unknown>,
): Record<string, unknown> =>
  Object.fromEntries(
    ['', '_top', '_left', '_bottom', '_right'].flatMap((side) =>
      Object.entries(border).map(([name, value]) => [`border_${name}${side}`, value]),
    ),
  );

/** How text inputs look unless their author says otherwise. */
export const default_for_inputs = {
  font_size: 14,
  font_color: '#3D3D3D',
  background_style: 'bgcolor',
  ...border_defaults({ style: 'solid', width: 1, color: '#BDBDBD', roundness: 3 }),
  padding_horizontal: 4,
  padding_vertical: 0,
};
