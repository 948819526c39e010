/*
 * Checks the address to which a provider of OAuth version 1 is told to return. It must lead to the
 * page where the login began, and `read_return` must find in its query both the run that waits and
 * the query that the page had before.
 */
import { expect, test, vi } from 'vitest';
import { read_return } from '@/client/workflow/return_to_page';
import { set_global_lib } from '@/lib';
import { lib_of } from '../../../test/lib';
import type { Step } from './methods.ts';
import { oauth_methods } from './oauth_methods.ts';

/**
 * The request token is the return address itself, so the test can read it from the result of the
 * login.
 */
const provider = {
  oauth_version: () => '1',
  get_oauth_user_data: () => undefined,
  get_request_token: (address: string) => address,
};
vi.mock('@/services', () => ({ get_oauth_authenticator: () => provider }));

test('a provider of the older kind leads back to the workflow that waits', () => {
  const page = 'http://example.apps.localhost/shelf?genre=poem';
  set_global_lib(lib_of({ location: { my_location: () => page } }));
  const step = {
    properties: { oauth_provider: 'older' },
    context: { run_id: 'run 1' },
    // Asks at once instead of putting the workflow to sleep.
    wait: (_name: string, ask: () => unknown) => ask(),
  };
  const told = new URL(oauth_methods.oauth_login?.(step as unknown as Step));
  expect(told.pathname).toBe('/shelf');
  // Adds what the provider would append on the way back.
  const query = { ...Object.fromEntries(told.searchParams), oauth_token: 't', oauth_verifier: 'v' };
  expect(read_return(query)).toMatchObject({ resume_key: 'run 1', query: { genre: 'poem' } });
});
