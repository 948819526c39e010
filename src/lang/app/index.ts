/*
 * Registers the model classes of this folder, and those for types, option sets and the API, with
 * the nodes module, as a side effect of being imported. The nodes module's create() is called with
 * such names, as in create('CustomType', json), so a name offered here must match the string its
 * callers use.
 */
import { offer } from '@/lang/nodes';
import { OptionAttribute } from '@/lang/option_sets/OptionAttribute';
import { OptionSet } from '@/lang/option_sets/OptionSet';
import { OptionValue } from '@/lang/option_sets/OptionValue';
import { CustomField } from '@/lang/types/CustomField';
import { CustomFieldState } from '@/lang/types/CustomFieldState';
import { CustomType } from '@/lang/types/CustomType';
import { PrivacyRole } from '@/lang/types/PrivacyRole';
import { SecurableType } from '@/lang/types/SecurableType';
import { StaticType } from '@/lang/types/StaticType';
import { API } from '@/lang/workflow/API';
import { Application } from './Application';
import { ApplicationVersion } from './ApplicationVersion';
import { Application as FakeApplication } from './FakeApplication';

export { get_special_fields, SPECIAL_TYPES } from '@/lang/types/special_types';
export * from './name_maps';

offer({
  // Both application classes are called Application in their own files, hence the import alias.
  // The arrow functions read the imported class only when called, which tolerates modules that
  // import one another.
  FakeApplication: () => FakeApplication,
  Application: () => Application,
  ApplicationVersion: () => ApplicationVersion,
  API: () => API,
  CustomFieldState: () => CustomFieldState,
  CustomType: () => CustomType,
  StaticType: () => StaticType,
  SecurableType: () => SecurableType,
  CustomField: () => CustomField,
  PrivacyRole: () => PrivacyRole,
  OptionSet: () => OptionSet,
  OptionAttribute: () => OptionAttribute,
  OptionValue: () => OptionValue,
});
