import { href_attributes, is_code } from '@/core/core_elements/shared/links';
import type { ActionDefinition } from '@/lang/contracts/action';
import type { AuthorValue } from '@/lang/contracts/values';
import { OwnerError, UnexpectedError } from '@/u/shared/errors';
import { phone } from '../utilities/phone';

/** Opens an address outside the app. Addresses come from users too, so none of them may run as code. */
export const OpenURL: ActionDefinition = {
  field_names: { url: {}, open_in_new_tab: {} },
  not_api: true,
  data_to_refresh: null,
  run(_action, { url }, _context, callback) {
    phone()
      .openUrl(address_to_open(url))
      .then(() => callback(), callback);
  },
};

export function address_to_open(given: AuthorValue): string {
  if (typeof given !== 'string') throw new UnexpectedError('No address to open', { url: given });
  // People paste addresses with the blanks around them.
  const url = given.trim();
  if (is_code(url)) throw new OwnerError('An address that holds code was not opened');
  const is_whole = url.includes('//') || href_attributes.includes(url.split(':', 1)[0] ?? '');
  return !url || is_whole ? url : `//${url}`;
}
