import { create_custom_ktype } from '@/core/core_ktypes/utilities/custom_ktype';
import type { KtypeBuilder } from '@/lang/contracts/ktype';
import { or_throw } from '@/lib';

const user: KtypeBuilder = () => create_custom_ktype('user', or_throw().app().custom_type('user'));
export default user;
