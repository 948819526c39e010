import type { ActionDefinition } from '@/lang/contracts/action';
import type { AuthorValue } from '@/lang/contracts/values';
import { find_target } from './find_target';

type Run = NonNullable<ActionDefinition['run']>;

/** The work of an action that tells its element one thing. Without the element there is nothing to do. */
export const send_to_target =
  (message: string, payload?: (properties: AuthorValue) => AuthorValue): Run =>
  (_action, properties, { element }, callback) => {
    find_target(element, properties.element_id).callback((error, found) => {
      found?.target.message(message, ...(payload ? [payload(properties)] : []));
      callback(error);
    });
  };
