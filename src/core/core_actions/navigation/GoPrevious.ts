import type { ActionDefinition } from '@/lang/contracts/action';

/** Goes back one view. The workflow goes on before the view has changed. */
export const GoPrevious: ActionDefinition = {
  field_names: {},
  not_api: true,
  data_to_refresh: null,
  run(_action, _properties, context, callback) {
    context.element?.root_instance()?.message('go_back');
    callback();
  },
};
