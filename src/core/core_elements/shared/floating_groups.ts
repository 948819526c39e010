import type { FieldRecord } from '@/lang/contracts/fields';

const fixed = { no_states: true };

/** Where a group stays on the screen while what lies around it scrolls. */
export const floating_field_names: Record<string, FieldRecord> = {
  floating_reference: { default: 'top', ...fixed },
  // Of the older web layout.
  floating_reference_horizontal: { default: 'none', ...fixed },
  floating_reference_horizontal_resp: { default: 'left', ...fixed },
  safe_area_behavior: { default: 'none' },
  avoid_keyboard: { default: true, ...fixed },
  float_zindex: { default: 'front', ...fixed },
  parallax: { default: 1, ...fixed },
};
