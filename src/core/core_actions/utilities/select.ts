import type { ElementInstance } from '@/core/element_instance';
import type { ListWrapper } from '@/db/values/ListWrapper';
import type { ActionDefinition } from '@/lang/contracts/action';
import type { AuthorValue } from '@/lang/contracts/values';
import { find_target } from './find_target';
import { live_element } from './live_element';

/**
 * The work of an action that selects entries of a list as if the user had done it: `choose` gives
 * their positions, counted from 1.
 */
export const select =
  (
    choose: (entries: ListWrapper | null, properties: AuthorValue) => number[],
  ): NonNullable<ActionDefinition['run']> =>
  (_action, properties, { element }, callback) => {
    const read = (target: ElementInstance) => choose(target.state('list_data') ?? null, properties);
    find_target(live_element(element), properties.element_id, read).callback((error, found) => {
      found?.target.message('user_submit', found.read);
      callback(error);
    });
  };
