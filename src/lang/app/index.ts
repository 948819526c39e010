import { add } from '@/lang/nodes';
import { OptionAttribute } from '@/lang/option_sets/OptionAttribute';
import { OptionSet } from '@/lang/option_sets/OptionSet';
import { OptionValue } from '@/lang/option_sets/OptionValue';
import { CustomField } from '@/lang/types/CustomField';
import { CustomFieldState } from '@/lang/types/CustomFieldState';
import { CustomType } from '@/lang/types/CustomType';
import { PrivacyRole } from '@/lang/types/PrivacyRole';
import { SecurableType } from '@/lang/types/SecurableType';
import { StaticType } from '@/lang/types/StaticType';
import { Application } from './Application';
import { ApplicationVersion } from './ApplicationVersion';
import { Application as FakeApplication } from './FakeApplication';

export { get_special_fields, SPECIAL_TYPES } from '@/lang/types/special_types';
export * from './name_maps';

add('FakeApplication', FakeApplication);
add('Application', Application);
add('ApplicationVersion', ApplicationVersion);
add('CustomFieldState', CustomFieldState, { abstract: true });
add('CustomType', CustomType);
add('StaticType', StaticType);
add('SecurableType', SecurableType);
add('CustomField', CustomField);
add('PrivacyRole', PrivacyRole);
add('OptionSet', OptionSet);
add('OptionAttribute', OptionAttribute);
add('OptionValue', OptionValue);
