import type { MessageSpec } from '@/lang/contracts/message';
import { is_custom_type } from '@/lang/ktype_ids';

const STATES = 'Documentation.Elements.GeneralConcepts.States';

/** An operator that reads the states of elements, with its page of the manual. */
export function documented(name: string, spec: MessageSpec | undefined): MessageSpec | undefined {
  const page = is_custom_type(name) ? 'CustomStates' : name;
  return spec && { ...spec, documentation_id: `${STATES}.${page}` };
}
