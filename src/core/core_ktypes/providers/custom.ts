import { create_custom_ktype } from '@/core/core_ktypes/utilities/custom_ktype';
import type { KtypeProvider } from '@/lang/contracts/ktype';
import { custom_type } from '@/lang/ktype_ids';
import { or_throw } from '@/lib';

/** The data types that the app's author made. */
const custom: KtypeProvider = {
  get: (name) => create_custom_ktype(custom_type(name), or_throw().app().custom_type(name)),
  list: () =>
    or_throw()
      .app()
      .custom_types()
      .map((type) => type.name()),
  display: () => 'custom',
};
export default custom;
