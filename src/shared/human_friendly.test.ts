/*
 * Checks which words the end user gets for each kind of error, from its own display text through a
 * translation to the English wording.
 */
import { expect, test } from 'vitest';
import { set_global_lib } from '@/lib';
import {
  ExpectedError,
  OfflineError,
  OwnerError,
  Unauthorized,
  UserError,
} from '@/u/shared/errors';
import { lib_of } from '../../test/lib';
import { human_friendly } from './human_friendly';

const TRANSLATED = new Map([['MISSING_INFO', 'Es fehlt etwas.']]);

test.each([
  [new OwnerError('internal words', { display: 'No such field' }), 'No such field'],
  [new UserError(null, 'Your card was declined.'), 'Your card was declined.'],
  [new UserError('That name is taken'), 'That name is taken'],
  [new UserError('MISSING_INFO'), 'Es fehlt etwas.'],
  [new UserError('FILE_TOO_LARGE'), 'This file is too large to upload.'],
  [new OfflineError('device is offline'), /reach the server/],
  [new Unauthorized('price of flat1 can not be changed'), 'You are not allowed to do this.'],
  [new ExpectedError('internal words'), /something went wrong/],
  [undefined, /something went wrong/],
])('%s', (error, text) => {
  // The filler text has to equal NO_TRANSLATION: otherwise FILE_TOO_LARGE would come out as "(no
  // translation)" and not in English.
  const get_text = (_: string, code: string) => TRANSLATED.get(code) ?? '(no translation)';
  set_global_lib(lib_of({ get_text }));
  // A plain string only has to be contained in the result.
  expect(human_friendly(error)).toMatch(text);
});
