import { option_names } from '@/core/core_ktypes/providers/option_utilities';
import type { ListWrapper } from '@/db/values/ListWrapper';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';

/** All options of the set as a list; nothing when the app has no such set. */
export function all_options(ktype_id: string): ListWrapper | undefined {
  const option_set = ktypes.get(ktype_id).option_set();
  if (!option_set?.exists()) return undefined;
  return or_throw().db_instance().static_list(ktype_id, option_names(option_set));
}
