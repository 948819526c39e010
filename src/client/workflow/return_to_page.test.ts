/*
 * Checks that read_return finds the resume key in both kinds of provider address, and that brought
 * turns consent into login data and refusal into an abort.
 */
import { expect, test, vi } from 'vitest';
import type { Action } from '@/lang/workflow/Action';
import { read_return } from './return_to_page';

vi.mock('@/services', () => ({
  get_oauth_authenticator: () => ({ get_data_for_login: (answer: object) => answer }),
}));

const action = { get_static_property: () => 'shop' } as unknown as Action;
const state = JSON.stringify({ resume: '1x2', oauth_provider: 'shop' });
const allowed = { oauth_token: 'ann', oauth_verifier: 'yes' };

test.each([
  [{ state, code: 'ann' }, { code: 'ann' }],
  [{ state, error: 'access_denied' }, { aborted: true }],
  [{ resume: '1x2', ...allowed }, allowed],
  [{ resume: '1x2', denied: 'ann' }, { aborted: true }],
])('with %j a login comes back as %j', (query, login) => {
  const { brought, resume_key } = read_return(query) ?? {};
  expect(resume_key).toBe('1x2');
  // The mocked authenticator echoes its answer; toEqual passes over the undefined
  // used_redirect_url in the first row.
  expect(typeof brought === 'function' && brought(action)).toEqual(login);
});
