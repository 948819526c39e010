/*
 * Lets the phone load another app by name and version.
 */
import type { ActionDefinition } from '@/lang/contracts/action';
import { or_throw } from '@/lib';
import { phone } from '../utilities/phone';

/** Opens an app within the platform's own. */
export const RunInnerApp: ActionDefinition = {
  field_names: { appname: {}, app_version: {} },
  not_api: true,
  data_to_refresh: null,
  // The app's name is asked for on mobile roots only, since && stops before it elsewhere.
  condition: (root) => root.is_mobile() && or_throw().appname() === 'vantor',
  run(_action, { appname, app_version }, _context, callback) {
    phone()
      .loadInnerApp(appname, app_version)
      .then(() => callback(), callback);
  },
};
