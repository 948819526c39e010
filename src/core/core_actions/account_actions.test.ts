/*
 * Runs single account and phone steps inside a small workflow and checks what they leave in
 * storage, send to the server or hand to the native bridge. Each test opens a workflow through one
 * helper, sets a canned server answer and then runs it. Storage and the alert mock are shared by
 * the whole module, so tests that read storage clear it first.
 */
import { expect, test, vi } from 'vitest';
import { actions, open_workflows, set_state, workflow } from '../../../test/workflows';

/**
 * Hoisted above the imports, because modules loaded below may look at these globals while they are
 * being evaluated.
 */
const kept = vi.hoisted(() => {
  const stored = new Map<string, string>();
  // A set answers undefined; any other operation reads, and a key that was not stored gives
  // undefined.
  const local_storage_fallback = (operation: string, key: string, text: string) =>
    operation === 'set' ? void stored.set(key, text) : stored.get(key);
  Object.assign(globalThis, { window: globalThis, isNativeRuntime: true, local_storage_fallback });
  return stored;
});

/**
 * Hoisted as well, since the mock factory below is moved above ordinary declarations and could not
 * reach a plain constant.
 */
const alert = vi.hoisted(() => vi.fn());
vi.mock('@/platform/alert', () => ({ alert }));

import '@/core/core_elements';
import { get_remember_email_key } from '@/client/login_utilities';
import type { AuthorValue } from '@/lang/contracts/values';
import type { WorkflowCallOutcome } from '@/lang/contracts/workflow_start';
import { or_throw } from '@/lib';
import { local_storage_get } from '@/u/client_storage';
import { UserError } from '@/u/shared/errors';
import { is_spent } from './utilities/password_link';

type Step = Parameters<typeof actions>[number];

const lib = (native_bridge = {}) => ({
  app_version: () => 'test',
  appname: () => 'test-app',
  native_bridge,
});

/**
 * The tested step is followed by one that sets count to 1, so reading 1 proves that the workflow
 * got past the step.
 */
function open(step: Step, native_bridge?: object) {
  const go = workflow('CustomEvent', {}, actions(step, set_state('count', 1)));
  return open_workflows({ go }, { lib: lib(native_bridge) as AuthorValue });
}

const refused: WorkflowCallOutcome = {
  outcome: 'error',
  error: { error_class: 'UserError', message: 'INVALID_LOGIN_CREDENTIALS' },
};
/**
 * The return value of step0 stands for the server's half of the tested step; later tests expect
 * the same text as upload token and as client id.
 */
const done: WorkflowCallOutcome = {
  outcome: 'success',
  step_results: { step0: { return_value: 'from the server' } },
  state_changes: {},
};
const email = 'ann@books.example';

// LogIn keeps the address even when refused, while SignUp needs a success and exactly true: 'yes'
// stores nothing.
test.each<[string, AuthorValue, WorkflowCallOutcome, string | undefined]>([
  ['LogIn', true, done, email],
  ['LogIn', true, refused, email],
  ['LogIn', false, done, undefined],
  ['SignUp', true, done, email],
  ['SignUp', 'yes', done, undefined],
  ['SignUp', true, refused, undefined],
])(
  '%s with remember_email %j keeps the address as it should',
  async (type, remember, outcome, expected) => {
    const { run, answer } = open([type, { email, remember_email: remember }]);
    kept.clear();
    answer(() => outcome);
    // Refused cases may reject; that is swallowed because only the storage matters here.
    await run('go').then(null, () => {});
    const remembered = local_storage_get(get_remember_email_key()) as { email: string } | null;
    expect(remembered?.email).toBe(expected);
  },
);

test('a workflow leaves the app and goes on with what the user gave', async () => {
  const launchImageLibrary = vi.fn(async () => ['//files.example/cover.png']);
  const { run, answer, requests, read } = open(
    ['LaunchImageLibrary', { type_num_photos: 'single_photo', attach_to: 'not private' }],
    { launchImageLibrary },
  );
  answer(() => done);
  await run('go');
  // Polled, because the part after the return to the app need not be over when run settles.
  await expect.poll(() => read('count')).toBe(1);
  expect(launchImageLibrary).toHaveBeenCalledExactlyOnceWith({
    appname: 'test-app',
    appVersion: 'test',
    allowMultiple: false,
    attachToId: undefined,
    saveToLib: false,
    token: 'from the server',
  });
  // The second request carries what the phone returned, so the server can finish the step.
  expect(requests[1]?.calls[0]).toMatchObject({
    additional_parameters: { file_urls: ['//files.example/cover.png'] },
  });
});

test.each([
  ['has nothing to belong to', { private: true }, true, 'PRIVATE_FILE'],
  ['can’t be stored without a connection', {}, false, 'BAD_CONNECTION'],
])('no picture is chosen that %s', async (_, properties, is_online, problem) => {
  const launchImageLibrary = vi.fn();
  const { run, answer } = open(['LaunchImageLibrary', properties], { launchImageLibrary });
  vi.spyOn(or_throw().location, 'is_online').mockReturnValue(is_online);
  answer(() => done);
  await expect(run('go')).rejects.toThrow(problem);
  // Both checks must come before the picker opens, or the user would choose a picture in vain.
  expect(launchImageLibrary).not.toHaveBeenCalled();
});

test('whose pictures could not be stored is told why', async () => {
  const { run, answer, requests } = open(['LaunchCamera'], {
    launchCamera: async () => {
      throw new UserError('FILE_TOO_LARGE');
    },
  });
  answer(() => done);
  await run('go');
  await expect.poll(() => alert.mock.calls).toEqual([['file_too_large']]);
  // One request only: after a failed upload the server is not asked to resume.
  expect(requests).toHaveLength(1);
});

test.each([
  ['took the new password', done, true],
  ['refused it', refused, false],
])('a link for a new password is spent once the server %s', async (_, outcome, expected) => {
  const { run, answer } = open(['ResetPassword'], { mobilePasswordResetToken: 'T0K3N' });
  // Both cases use the same token, so a mark left by the first would spoil the second.
  kept.clear();
  answer(() => outcome);
  await run('go').then(null, () => {});
  // The second token shows that spending one link leaves others usable.
  expect([is_spent('T0K3N'), is_spent('another')]).toEqual([expected, false]);
});

test('a refused position is told to the server, and the workflow goes on', async () => {
  const { run, answer, requests, read } = open(['GetCurrentLocation'], {
    getLocationWithPermission: async () => null,
  });
  answer(() => done);
  await run('go');
  await expect.poll(() => read('count')).toBe(1);
  expect(requests[1]?.calls[0]).toMatchObject({ additional_parameters: { aborted: true } });
});

test('the login page of the app is given what the author has stored, but nothing of the runtime', async () => {
  const browserLogin = vi.fn(async () => 'C');
  // The key resume is reserved, so only plan reaches the login page.
  const url_parameters = {
    0: { key: 'plan', value: 'yearly' },
    1: { key: 'resume', value: 'elsewhere' },
  };
  const { run, answer, requests } = open(
    ['WebBrowserLogin', { add_parameters: true, url_parameters }],
    { browserLogin },
  );
  answer(() => done);
  await run('go');
  await expect.poll(() => requests[1]?.calls[0]?.additional_parameters).toEqual({ code: 'C' });
  expect(browserLogin).toHaveBeenCalledExactlyOnceWith('from the server', { plan: 'yearly' });
});
