/*
 * Checks the address to which a provider of the older kind is told to send the user back. The
 * mocked `get_request_token` returns the address it is given, so the result of `oauth_login` is
 * that very address and can be taken apart.
 */
import { expect, test, vi } from 'vitest';
import { read_return } from '@/client/workflow/return_to_page';
import { set_global_lib } from '@/lib';
import { lib_of } from '../../../test/lib';
import type { Step } from './methods.ts';
import { oauth_methods } from './oauth_methods.ts';

const provider = {
  oauth_version: () => '1',
  get_oauth_user_data: () => undefined,
  get_request_token: (address: string) => address,
};
vi.mock('@/services', () => ({ get_oauth_authenticator: () => provider }));

function ask_for_token(page: string) {
  set_global_lib(
    lib_of({
      app: () => ({ domain: () => 'shop.example' }),
      location: { my_location: () => page },
    }),
  );
  const step = {
    properties: { oauth_provider: 'older' },
    context: { run_id: 'run 1' },
    host: { url: () => 'http://10.0.0.7:8400' },
    // Asks at once instead of giving way, so the step ends in one go.
    wait: (_name: string, ask: () => unknown) => ask(),
  };
  return new URL(oauth_methods.oauth_login?.(step as unknown as Step));
}

test('a provider of the older kind leads back to the workflow that waits', () => {
  const told = ask_for_token('http://example.apps.localhost:8400/shelf?genre=poem');
  expect(told.pathname).toBe('/shelf');
  // Adds what the provider appends on the way back. The run's id and the page's own query both
  // have to be found among it.
  const query = { ...Object.fromEntries(told.searchParams), oauth_token: 't', oauth_verifier: 'v' };
  expect(read_return(query)).toMatchObject({ resume_key: 'run 1', query: { genre: 'poem' } });
});

test('he leads nobody to a page that is not the app’s', () => {
  for (const own of ['https://shop.example/a', 'http://10.0.0.7:8400/a']) {
    expect(ask_for_token(own).pathname).toBe('/a');
  }
  // Another port and a subdomain of the app's domain count as foreign, too.
  for (const other of ['https://evil.example/', 'http://localhost:1/', 'https://a.shop.example/']) {
    expect(() => ask_for_token(other)).toThrow('does not belong to the app');
  }
});
