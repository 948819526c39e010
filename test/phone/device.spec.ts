/*
 * Calls the native bridge in the page, or taps what leads to it, while the test decides what the
 * device answers. Those answers live in a global of the page, so they are lost at a reload unless
 * an init script sets them again. Results are checked where they end up: in the returned value,
 * the alerts, the storage, the opened pages or the server. Each test starts from the Home view.
 */
import type { Page } from '@playwright/test';
import { on_tap, text, value } from '../../example/app/stored_forms.ts';
import { translation_data } from '../../example/app/texts.ts';
import type { KestroNativeBridge } from '../../src/mobile/native_bridge/KestroNativeBridge.ts';
import { expect, see_view, sign_in, test } from '../fixtures.ts';
import { host_gives } from '../start.ts';
import { element, serve, view } from '../views.ts';

test.beforeEach(async ({ page }) => {
  await page.goto('/');
  await see_view(page, 'Home');
});

/**
 * The names of those members that are functions. Others are mapped to never and drop out of the
 * union, so a misspelt operation does not compile.
 */
type Operation = {
  [Name in keyof KestroNativeBridge]: KestroNativeBridge[Name] extends (...args: never[]) => unknown
    ? Name
    : never;
}[keyof KestroNativeBridge];

/** What the rest of the runtime gets from the native bridge, or the message of its failure. */
const call = (page: Page, operation: Operation, ...args: unknown[]): Promise<unknown> =>
  page.evaluate(
    async ([name, given]) => {
      const bridge = globalThis.Lib?.()?.native_bridge as unknown as Record<
        string,
        (...args: unknown[]) => unknown
      >;
      // A failure becomes its message, so tests compare it like any other result. Without a return
      // value the outcome is undefined, not null, and some tests tell these apart.
      try {
        return await bridge[name]?.(...given);
      } catch (failure) {
        return (failure as Error).message;
      }
    },
    [operation, args] as [string, unknown[]],
  );

/** Lets the device answer with these values, by the name of what it is asked for. */
const tell = (page: Page, answers: Record<string, unknown>) =>
  page.evaluate((told) => {
    // Functions cannot be passed into the page, so values are sent and wrapped there.
    const functions = Object.entries(told).map(([name, value]) => [name, async () => value]);
    // Replaces the whole set: what an earlier call told the device no longer holds.
    globalThis.device_answers = Object.fromEntries(functions);
  }, answers);

/**
 * The device may ask again, unlike after the final refusal in the test of the position.
 */
const refused = { status: 'denied', granted: false, canAskAgain: true };
const granted = { status: 'granted', granted: true, canAskAgain: true };

/** What the app says about something that it was refused. */
function explained(subject: string): string {
  // For "CAMERA" this joins CAMERA_HEADER and CAMERA_BODY with an empty line between them, the way
  // the alert shows them.
  const { MOBILE } = translation_data.en_us as { MOBILE: Record<string, string> };
  return `${MOBILE[`${subject}_HEADER`]}\n\n${MOBILE[`${subject}_BODY`]}`;
}

/** What the alerts say. Each is answered with "OK". */
function alerts_of(page: Page): string[] {
  // Returned while still empty and filled as alerts come, so it has to be asked for before the
  // step that causes them.
  const texts: string[] = [];
  page.on('dialog', (dialog) => {
    texts.push(dialog.message());
    dialog.accept();
  });
  return texts;
}

test.describe('pictures', () => {
  let options: { appname: string; appVersion: string; token: string };
  // Made anew for each test, because the token comes from the server of that test.
  test.beforeEach(({ server }) => {
    options = { appname: 'example', appVersion: 'live', token: server.upload_token() };
  });
  const pixel = Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  );
  const file = (name: string) => ({ name, mimeType: 'image/png', buffer: pixel });

  test('that were picked reach the storage in their order', async ({ page, request }) => {
    // Waits from before the call, or the event could be missed. The call itself is not awaited
    // yet, as it ends only after the files have been chosen.
    const chooser = page.waitForEvent('filechooser');
    const stored = call(page, 'launchImageLibrary', { ...options, allowMultiple: true });
    await (await chooser).setFiles([file('one.png'), file('two.png')]);
    // The requests follow the order of the returned addresses, so the file names in the replies
    // show whether the order of picking was kept. A third address would end up in others.
    const replies = ((await stored) as string[]).map((address) => request.get(address));
    const [one, two, ...others] = await Promise.all(replies);
    expect(one?.headers()['content-disposition']).toContain('one.png');
    expect(two?.headers()['content-disposition']).toContain('two.png');
    expect(await two?.body()).toEqual(pixel);
    expect(others).toEqual([]);
  });

  test('without size, name or type are stored all the same', async ({ page, request }) => {
    await page.evaluate(
      (bytes) => {
        // Made inside the page, where the object URL is valid. The blob has no type and the asset
        // nothing but its address.
        const uri = URL.createObjectURL(new Blob([Uint8Array.from(bytes)]));
        const launchCameraAsync = async () => ({ canceled: false, assets: [{ uri }] });
        globalThis.device_answers = { launchCameraAsync };
      },
      [...pixel],
    );
    const [address = ''] = (await call(page, 'launchCamera', options)) as string[];
    const reply = await request.get(address);
    // Nothing names a type here, so the picture is stored as JPEG, although the same bytes go as
    // PNG in the tests with a chooser.
    expect(reply.headers()['content-type']).toBe('image/jpeg');
    expect(await reply.body()).toEqual(pixel);
  });

  test('whose file is gone are a failure, not a success without them', async ({ page }) => {
    const assets = [{ uri: 'blob:gone' }];
    await tell(page, { launchCameraAsync: { canceled: false, assets } });
    // The browser words this message, so just a part of it is compared.
    expect(await call(page, 'launchCamera', options)).toContain('fetch');
  });

  test('that the storage does not take are a failure', async ({ page, server }) => {
    // The storage answers with status 200 and the upload still has to count as failed: that status
    // alone is no proof that a file was taken.
    server.misbehave({ path: '/storage', status: 200 });
    const chooser = page.waitForEvent('filechooser');
    const stored = call(page, 'launchImageLibrary', options);
    await (await chooser).setFiles([file('one.png')]);
    expect(await stored).toBe('Error uploading image to S3');
  });

  test('are none when the user changes their mind', async ({ page }) => {
    const chooser = page.waitForEvent('filechooser');
    const stored = call(page, 'launchImageLibrary', options);
    // The event that a browser sends to a file input when its dialog is closed without a choice.
    await (await chooser).element().dispatchEvent('cancel');
    expect(await stored).toBeNull();
  });

  // With saveToLib the picture also needs the media library, so a refusal of that permission has
  // to stop the call as well.
  for (const { permission, subject, more } of [
    { permission: 'requestCameraPermissionsAsync', subject: 'CAMERA', more: {} },
    {
      permission: 'requestMediaLibraryPermissionsAsync',
      subject: 'PHOTO_LIB',
      more: { saveToLib: true },
    },
  ]) {
    test(`are not taken when the user refuses: ${subject}`, async ({ page }) => {
      const alerts = alerts_of(page);
      // Only the permission of this case is refused. The call has to end there with null and one
      // explanation, before it gets to the camera.
      await tell(page, { [permission]: refused, launchCameraAsync: 'must not open' });
      expect(await call(page, 'launchCamera', { ...options, ...more })).toBeNull();
      expect(alerts).toEqual([explained(subject)]);
    });
  }
});

test.describe('a login in the system browser', () => {
  /** The browser comes back to the app with this code; gives the address that it was sent to. */
  const come_back = (page: Page, fields: Record<string, string>) =>
    page.evaluate((returned) => {
      globalThis.device_answers = {
        openAuthSessionAsync: async (address: string, return_address: string) => {
          // The system knows an app by its link scheme alone.
          if (!return_address.startsWith('app-example:')) return { type: 'dismiss' };
          // The state goes back as it came, as a provider would do it. The returned fields are
          // spread after it, so a test could also replace it.
          const state = new URL(address).searchParams.get('state') ?? '';
          const query = new URLSearchParams({ state, ...returned });
          // The title keeps the address for visited, which reads it after the login has ended. A
          // second login overwrites it.
          document.title = address;
          return { type: 'success', url: `${return_address}?${query}` };
        },
      };
    }, fields);
  const visited = async (page: Page): Promise<Record<string, string>> => {
    const address = new URL(await page.title());
    return { page: address.origin + address.pathname, ...Object.fromEntries(address.searchParams) };
  };

  test('on the page of the app gives a code', async ({ page, server }) => {
    // Before come_back has set an answer the browser brings nothing back, and the login gives
    // null.
    expect(await call(page, 'browserLogin', 'client')).toBeNull();
    await come_back(page, { code: 'C' });
    expect(await call(page, 'browserLogin', 'client')).toBe('C');
    expect(await visited(page)).toMatchObject({
      page: `${server.url}/api/1.1/mobile/browser-login`,
      client_id: 'client',
      redirect_uri: 'app-example://auth',
      response_type: 'code',
      code_challenge_method: 'S256',
      query_params_from_action: '{}',
      force_logout: 'true',
    });
  });

  test('with an outside provider gives what the server needs to finish it', async ({ page }) => {
    await come_back(page, { code: 'C' });
    const parameters = { client_id: 'client', response_type: 'code', scope: 'email' };
    // The address has a query of its own, and tenant=7 must survive when the parameters are added.
    const login = (options = {}) =>
      call(page, 'oauthLogin', 'https://login.example/start?tenant=7', parameters, options);
    // 43 characters is the shortest verifier that PKCE allows.
    expect(await login()).toMatchObject({
      code: 'C',
      redirect_uri: 'app-example://auth',
      code_verifier: expect.stringMatching(/^.{43,}$/),
    });
    expect(await visited(page)).toMatchObject({ scope: 'email', tenant: '7' });

    // Now the provider is given an HTTPS address to return to, and the address of the app travels
    // in the state instead. The browser session must still be told the app's own address, or
    // come_back would dismiss it.
    const result = await login({ useServerSideRedirect: true });
    const { state, redirect_uri } = await visited(page);
    expect(result).toMatchObject({ redirect_uri });
    expect(redirect_uri).toMatch(/^https:/);
    // The state is JSON that was encoded before it became a query parameter. Reading the parameter
    // undoes one encoding, this call the other.
    expect(JSON.parse(decodeURIComponent(state ?? ''))).toMatchObject({
      used_redirect_url: 'app-example://auth',
      is_native: true,
    });
  });

  test('that the provider refuses is a failure', async ({ page }) => {
    await come_back(page, { error: 'access_denied', error_description: 'Not you' });
    expect(await call(page, 'browserLogin', 'client')).toContain('Not you');
  });
});

test.describe('the position', () => {
  test('is the one of the device, once the user shares it', async ({ page, context }) => {
    // The position is known to the browser from the start, so the null below comes from the
    // missing permission.
    await context.setGeolocation({ latitude: 48.2, longitude: 16.37 });
    expect(await call(page, 'getLocationWithPermission', false)).toBeNull();
    await context.grantPermissions(['geolocation']);
    expect(await call(page, 'getLocationWithPermission', true)).toMatchObject({
      coords: { latitude: 48.2, longitude: 16.37 },
    });
  });

  test('needs the settings after a final refusal', async ({ page }) => {
    const alerts = alerts_of(page);
    await tell(page, { requestForegroundPermissionsAsync: { ...refused, canAskAgain: false } });
    expect(await call(page, 'requestLocationPermissions', true)).toBe(false);
    // The first final refusal passes in silence. The explanation is due when the app is asked once
    // more, here after a reload.
    expect(alerts).toEqual([]);
    // The refusal outlives the run.
    await page.reload();
    // Told again because the reload has cleared the answers. The listener for alerts belongs to
    // the page object and stays.
    await tell(page, { requestForegroundPermissionsAsync: { ...refused, canAskAgain: false } });
    expect(await call(page, 'requestLocationPermissions', true)).toBe(false);
    expect(alerts).toEqual([explained('LOCATION')]);
  });
});

test('an outside address opens in a page of its own, over HTTPS unless it says otherwise', async ({
  page,
  context,
  server,
}) => {
  // Set on the context, since the address opens in a new page that a route of this page would not
  // cover.
  await context.route('https://shop.example/**', (route) => route.fulfill({ body: 'shop' }));
  for (const [address, opened] of [
    ['//shop.example/a', 'https://shop.example/a'],
    [`${server.url}/devices`, `${server.url}/devices`],
  ]) {
    const other = context.waitForEvent('page');
    await call(page, 'openUrl', address);
    await expect(await other).toHaveURL(opened ?? '');
  }
  // Somebody has left a field empty, or has typed what is no address.
  for (const address of ['', '//unknown:thing']) {
    expect(await call(page, 'openUrl', address)).toBeUndefined();
  }
  // Now the device itself says that nothing can open the address.
  await tell(page, { canOpenURL: false });
  await call(page, 'openUrl', 'unknown:thing');
  // The page of the test and the two opened in the first loop. The empty, the malformed and the
  // unknown address have added none.
  expect(context.pages()).toHaveLength(3);
});

test('push messages need a yes, and give the token of the device', async ({ page }) => {
  expect(await call(page, 'registerForPushNotifications')).toBeNull();
  // Permission is not there yet but is given when asked for, so the token comes only if the app
  // really asks. The device calls it data, the bridge hands it on as token.
  await tell(page, {
    requestNotificationPermissionsAsync: granted,
    getNotificationPermissionsAsync: refused,
    getDevicePushTokenAsync: { data: 'A', type: 'ios' },
  });
  const token = { token: 'A', type: 'ios' };
  expect(await call(page, 'registerForPushNotifications')).toEqual(token);
  expect(await call(page, 'getPushNotificationToken')).toEqual(token);
});

test('a device that takes push messages is known to the server from the start', async ({
  page,
  request,
}) => {
  const known = async () => (await request.get('/devices')).json();
  expect(await known()).toEqual({});
  // Set before the scripts of the app run, because the app registers the device while it starts.
  // An answer given after the reload could come too late.
  await page.addInitScript(() => {
    globalThis.device_answers = {
      getNotificationPermissionsAsync: async () => ({ granted: true }),
      getDevicePushTokenAsync: async () => ({ data: 'B', type: 'android' }),
    };
  });
  await page.reload();
  await expect.poll(known).toEqual({ B: 'android' });
});

test('a push message reaches the phones of whoever is signed in there', async ({
  page,
  context,
  server,
}) => {
  // Before the reload, so that the app starts with a session and its device can be linked to that
  // user.
  await sign_in(context, server);
  await page.addInitScript(() => {
    globalThis.device_answers = {
      getNotificationPermissionsAsync: async () => ({ granted: true }),
      getDevicePushTokenAsync: async () => ({ data: 'C', type: 'ios' }),
    };
  });
  // The same list is the receiver of the message and, counted, the text on the screen.
  const mine = value('CurrentUser', {}, { name: 'devices' });
  const count = text('Phones: ', value('CurrentUser', {}, { name: 'devices' }, { name: 'count' }));
  const parts = {
    elements: [
      element('Text', 'count', { text: count, order: 1 }),
      element('Button', 'Tell me', { text: 'Tell me', order: 2 }),
    ],
    workflows: [
      on_tap('Tell me', [
        'SendPushNotification',
        { title: 'Tea', body: 'is ready', devices: mine },
      ]),
    ],
  };
  // As it is published: the preview app takes no messages.
  await host_gives(page, {
    originallyBundledAppData: serve(server, { views: [view('devices', {}, parts)] }),
    originallyBundledMetadata: { timestamp: 1 },
    runtimeVersion: '1',
  });
  await page.reload();
  // Has to come before the tap: until the device is registered the list of receivers may be empty,
  // and no message would arrive.
  await expect(page.getByText('Phones: 1')).toBeVisible();
  await page.getByText('Tell me').click();
  await expect
    .poll(() => server.pushes)
    .toEqual([{ device: { token: 'C', type: 'ios' }, title: 'Tea', body: 'is ready' }]);
});

// Each case names the permission or check that must pass first and the device function that then
// fails. The constant types keep the operation names narrow enough for call.
for (const { operation, args, allowed, failing } of [
  {
    operation: 'getLocationWithPermission',
    args: [false],
    allowed: 'getForegroundPermissionsAsync',
    failing: 'getCurrentPositionAsync',
  },
  {
    operation: 'registerForPushNotifications',
    args: [],
    allowed: 'getNotificationPermissionsAsync',
    failing: 'getDevicePushTokenAsync',
  },
  {
    operation: 'launchCamera',
    args: [{}],
    allowed: 'requestCameraPermissionsAsync',
    failing: 'launchCameraAsync',
  },
  { operation: 'openUrl', args: ['tel:1'], allowed: 'canOpenURL', failing: 'openURL' },
] as const) {
  test(`a failure of the device reaches who asked: ${operation}`, async ({ page }) => {
    // Comes first because tell replaces the whole set. It can give values but no rejections, so
    // the failing function is added to its answers afterwards.
    await tell(page, { [allowed]: granted });
    await page.evaluate((name) => {
      const fail = async () => Promise.reject(new Error('Out of order'));
      Object.assign(globalThis.device_answers ?? {}, { [name]: fail });
    }, failing);
    expect(await call(page, operation, ...args)).toBe('Out of order');
  });
}
