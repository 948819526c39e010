/*
 * Assembles the fields that a placed reusable element has, which depend on its definition and on
 * the type it is shown as. placement_fields merges several records, and where two share a name the
 * later one wins, so the order of the spreads decides which default applies. The definition
 * contributes one field for each of its parameters, read anew on every call.
 */
import { CUSTOM_PROP_IDENTIFIER } from '@/constants/groups';
import { ResponsiveElement } from '@/core/property_applications/ResponsiveElement';
import { Dimensions, PositionOnly, ShortDimensions } from '@/core/property_applications/sizes';
import type { FieldRecord } from '@/lang/contracts/fields';
import type { CustomDefinition } from '@/lang/elements/CustomDefinition';
import { info } from '@/logger';
import { visibility_field_names } from '../core_elements_utilities/visibility';
import { floating_field_names } from '../shared/floating_groups';
import { group_field_names } from '../shared/groups';
import { greyout_field_names } from '../shared/popups';
import { sheet_field_names } from '../shared/sheets';

type Fields = Record<string, FieldRecord>;

const fixed = { no_states: true };
const edit_only = { no_states: true, only_edit_mode: true };

/**
 * These are the weakest entries, as everything else is spread over them. For example,
 * collapse_margin starts at 0 here and of_others raises it to 375, so a change here may have no
 * effect outside popups.
 */
const of_every_placement: Fields = {
  data_source: {},
  edit_custom_definition: { only_edit_mode: true },
  min_width: { default: 30, ...fixed },
  fixed_width: { default: false, ...fixed },
  responsive_alignment: { default: 'center', ...fixed },
  use_max_width: { default: false, ...fixed },
  max_width: { default: 100, optional: true, ...fixed },
  collapse_margin: { default: 0, optional: true, ...fixed },
  delete_element: edit_only,
  select_parent: edit_only,
  reveal_in_tree: edit_only,
  lock_in_editor: edit_only,
};

/**
 * Popups get these in place of of_others, so they take neither the position nor the visibility
 * fields from there.
 */
const of_popups: Fields = { ...greyout_field_names, ...ShortDimensions.field_names };

const of_others: Fields = {
  ...PositionOnly.field_names,
  ...visibility_field_names,
  ...Dimensions.field_names,
  use_max_width: { default: false, ...fixed },
  max_width: { default: 100, optional: true, ...fixed },
  collapse_margin: { default: 375, optional: true, ...fixed },
};

/**
 * Group's fields are spread after those of ResponsiveElement and win over them; the other types'
 * fields come before and yield. A type without an entry here gives undefined, which spreads as
 * nothing.
 */
const by_type: Record<string, Fields> = {
  FloatingGroup: floating_field_names,
  Sheet: sheet_field_names,
  Group: group_field_names,
};

/** The fields of an element that shows this definition as an element of the type. */
export const placement_fields = (definition: CustomDefinition, type: string): Fields => ({
  ...of_every_placement,
  ...parameter_fields(definition),
  ...(type === 'Popup' ? of_popups : of_others),
  ...(type !== 'Group' && by_type[type]),
  ...ResponsiveElement.field_names,
  ...(type === 'Group' && by_type[type]),
});

interface StoredParameter {
  param_id: string;
  optional?: boolean;
}

/**
 * Returns one field per stored parameter, keyed by the prefix plus param_id. A definition without
 * stored parameters gives an empty record, and two parameters with the same param_id collapse into
 * the later one.
 */
function parameter_fields(definition: CustomDefinition): Fields {
  const stored = Object.values<StoredParameter | null>(
    definition.property('parameters').raw() ?? {},
  );
  // Null entries must go before the destructuring below, which would throw on them. Three entries
  // with one null give two fields and one log line.
  const parameters = stored.filter((parameter) => !!parameter);
  if (parameters.length < stored.length) {
    info("Custom element's parameters have null objects", { definition: definition.id() });
  }
  return Object.fromEntries(
    parameters.map(({ param_id, optional }) => [
      CUSTOM_PROP_IDENTIFIER + param_id,
      { only_edit_mode: true, optional },
    ]),
  );
}
