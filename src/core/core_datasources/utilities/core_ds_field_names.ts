import type { FieldRecord } from '@/lang/contracts/fields';

/** Fields that a search and the operators of lists share. */

export const constraints_field_names: Record<string, FieldRecord> = { constraints: {} };

export const sorting_field_names: Record<string, FieldRecord> = {
  sort_field: {},
  dynamic_sort_field: {},
  geo_reference: {},
  descending: { optional: true },
  additional_sort_fields: { optional: true },
};
