/*
 * Gathers property values from the step's settings and sends them to the view in one message.
 */
import { CUSTOM_PROP_IDENTIFIER } from '@/constants/groups';
import type { ActionDefinition } from '@/lang/contracts/action';
import type { AuthorValue } from '@/lang/contracts/values';
import { live_element } from '../utilities/live_element';

/** Sets values of the view on which the workflow began. */
export const SetViewProperty: ActionDefinition = {
  field_names: {
    property: { optional: true },
    value: { optional: true },
    custom_property_values: { optional: true },
  },
  not_api: true,
  data_to_refresh: null,
  condition: (root) => root.is_mobile(),
  run(_action, properties, { element }, cb) {
    const more: AuthorValue[] = Object.values(properties.custom_property_values ?? {});
    // The step's own pair comes first, so a later one for the same property replaces it. Pairs
    // without a property are dropped, and a missing value becomes null.
    const data = Object.fromEntries(
      [properties, ...more]
        .filter((entry) => entry?.property)
        .map(({ property, value }) => [CUSTOM_PROP_IDENTIFIER + property, value ?? null]),
    );
    const view = live_element(element).root_instance();
    // A closing view gets no message, so the step ends here.
    if (view.destroy_started()) cb();
    else view.message('set_view_props', { data, cb });
  },
};
