import type { EvalContext } from '@/lang/contracts/context';
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import { is_element_visible } from '@/lang/evaluation/element_ancestors';
import type { Instance } from '@/lang/evaluation/instance';
import { or_throw } from '@/lib';

/** A workflow that goes on after its page was left still knows the elements of that. */
const find = ({ element, left_element }: EvalContext, id: string): Instance | undefined =>
  element?.find_instance_by_id(id) ?? left_element?.(id);

/** Another element of the same page or view. */
export const GetElement: DatasourcePlugin = {
  field_names: { element_id: {} },
  get_ktype(get_property, node) {
    const element = or_throw().app().element(get_property('element_id'));
    const is_found = element?.exists() && is_element_visible(element, node.context_element());
    return (is_found && element?.get_ktype_id()) || 'null';
  },
  get_runmode_ktype: (_stored, context, { element_id }) =>
    find(context, element_id)?.element.get_ktype_id() ?? 'null',
  evaluate: ({ element_id }, context, ktype) =>
    find(context, element_id) ?? ktype.get_kestro_null(),
  get_unique_string: () => null,
  is_client_state: () => true,
};
