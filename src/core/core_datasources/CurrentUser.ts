/*
 * Declares the datasource for the logged-in user. How it is read comes from the shared
 * from_context helper under the key current_user, while the type is fixed to 'user', in the
 * definition and at run time.
 */
import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import * as state_keys from '@/lang/evaluation/state_keys';
import { from_context } from './utilities/from_context';

/** Who is logged in, or the logged-out user. */
export const CurrentUser: DatasourcePlugin = {
  ...from_context('current_user'),
  get_ktype: () => 'user',
  get_runmode_ktype: () => 'user',
  get_unique_string: () => state_keys.CurrentUser(),

  display: () => 'Current User',
  fields: () => [],
  light_evaluation: true,
  allowed_when_restricted: false,
  allowed_on_element: true,
  allowed_on_client_wf: true,
  allowed_on_server_wf: true,
  allowed_on_privacy_role: true,
  allowed_in_style_conditionals: () => true,
};
