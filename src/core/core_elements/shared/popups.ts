import type { FieldRecord } from '@/lang/contracts/fields';

/** What darkens the page behind a popup, and whether a key closes it. */
export const greyout_field_names: Record<string, FieldRecord> = {
  prevent_user_from_closing_through_esc: { no_states: true },
  greyout_color: { default: 'rgba(0,0,0,0.7)', in_style: true },
  greyout_blur: { default: 0, no_states: true, in_style: true },
};
