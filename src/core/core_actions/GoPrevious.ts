import type { ActionDefinition } from '@/lang/contracts/action';
import { or_throw } from '@/lib';
import { on_native_app } from '@/u/shared/run_environment';

/** Goes back one view. The workflow goes on before the view has changed. */
export const GoPrevious: ActionDefinition = {
  field_names: {},
  not_api: true,
  data_to_refresh: null,
  run(_action, _properties, context, callback) {
    if (on_native_app()) {
      context.element?.root_instance()?.message('go_back');
      callback();
      return;
    }
    or_throw().workflow.wait_for_safe(context, () => {
      window.history.back();
      callback();
    });
  },
};
