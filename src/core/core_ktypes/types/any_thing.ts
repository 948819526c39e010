import type { KtypeBuilder, KtypeObject, KtypePlugin } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { guess_type } from '../utilities/guess_type';

/** Of values whose type only the plugin's code knows that gives them. */
export const ANY_THING = '_any_thing';

const type_of = (value: AuthorValue): KtypeObject => ktypes.get(guess_type(value) ?? 'null');

/** Each value has the operators and the display of the type that it shows. */
const any_thing: KtypePlugin = {
  name: ANY_THING,
  display: () => 'any thing',
  get_message_names: () => [],
  get_message: (name) => ({
    description: ` ${name}`,
    ret_ktype: ANY_THING,
    fn: (value, arg, properties, raw, context) =>
      type_of(value).get_message(name).evaluate(value, arg, properties, raw, context),
  }),
  equals: (a, b) => type_of(a).equals(a, b),
  cast: (value) => value,
  runmode_display: (value, context) => type_of(value).runmode_display(value, context),
  export_to_string: (value, options) => type_of(value).export_to_string(value, options),
  debugging_display: (value) => type_of(value).debugging_display(value),
  get_JS_object: (value) => type_of(value).get_JS_object(value),
};
const build: KtypeBuilder = Object.assign(() => any_thing, { dont_list: true });
export default build;
