import type { MessageSpec } from '@/lang/contracts/message';
import { is_custom_type } from '@/lang/ktype_ids';

const STATES = 'Documentation.Elements.GeneralConcepts.States';

/** Operators that read the states of elements, each with its page of the manual. */
export const documented = (operators: [name: string, MessageSpec][]): Map<string, MessageSpec> =>
  new Map(
    operators.map(([name, spec]) => {
      const page = is_custom_type(name) ? 'CustomStates' : name;
      return [name, { ...spec, documentation_id: `${STATES}.${page}` }];
    }),
  );
