import type { KtypePlugin, KtypeProvider } from '@/lang/contracts/ktype';
import { or_throw } from '@/lib';

/** Options are known by their ids. Their attributes can't be read yet. */
function create_option(name: string): KtypePlugin | null {
  const option_set = or_throw().app().option_set(name);
  return (
    option_set && {
      option_set: () => option_set,
      display: () => option_set.display(),
      get_message_names: () => [],
      get_message: () => undefined,
      is_option_set: true,
      storable: true,
    }
  );
}

/** The fixed choices that the app's author made. */
const option: KtypeProvider = {
  get: create_option,
  list: () => undefined,
  display: () => 'option',
};
export default option;
