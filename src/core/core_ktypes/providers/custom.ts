import { create_custom_ktype } from '@/core/core_ktypes/utilities/custom_ktype';
import type { KtypeProvider } from '@/lang/contracts/ktype';
import { custom_type } from '@/lang/ktype_ids';
import { or_throw } from '@/lib';
import { UnexpectedError } from '@/u/shared/errors';

/** The data types that the app's author made. One that the app lacks is a type all the same. */
const custom: KtypeProvider = {
  get(name) {
    const type = or_throw().app().custom_type(name);
    if (type) return create_custom_ktype(custom_type(name), type);
    throw new UnexpectedError('custom ktype created without id.  Namespace: custom');
  },
  list: () =>
    or_throw()
      .app()
      .custom_types(undefined, false, true)
      .map((type) => type.id())
      .filter((id) => id !== 'user'),
  display: () => 'custom type',
};
export default custom;
