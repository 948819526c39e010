import type { DatasourcePlugin } from '@/lang/contracts/datasource';

/** A setting that only the app's server may read: here the expression gives nothing. */
export const AppSetting: DatasourcePlugin = {
  get_ktype: () => 'null',
  get_runmode_ktype: () => 'null',
  evaluate: () => null,
  get_unique_string: () => null,
};
