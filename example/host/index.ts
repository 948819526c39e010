import 'expo';
import '@/mobile/index';
import { AppRegistry, Platform, type RootTag } from 'react-native';
import client_config from '@/client_config';
import type { StartProperties } from '@/mobile/App';
import { at_address } from '../app/at_address.ts';
import { database_cipher } from '../app/cipher.ts';
import * as elements from '../elements/index.ts';
import { shipped } from '../shipped_app.ts';

declare global {
  /** Start-up properties to use in place of the example's own: browser tests set them. */
  var example_start_properties: StartProperties | undefined;
}

// The example's own "domain for apps": a browser finds every name under localhost on this machine.
client_config.apps_domain = 'apps.localhost';
client_config.database_cipher = database_cipher;

// On a phone the address of the machine that runs `npm start` is given when the app is built.
const server =
  (Platform.OS === 'web' ? window.location.origin : process.env.EXPO_PUBLIC_SERVER) ??
  'http://localhost:8400';

/** The served app; at "/elements" the views of all element types, at "/elements/Button" that one. */
function shown_app() {
  if (Platform.OS === 'web') {
    const [, app, type] = window.location.pathname.split('/');
    if (app === 'elements') return elements.appData(server, type || undefined);
  }
  return at_address(server, shipped);
}

const initialProps = {
  ...(globalThis.example_start_properties ?? {
    originallyBundledAppData: shown_app(),
    originallyBundledMetadata: { timestamp: 1 },
    runtimeVersion: '1',
  }),
};

if (Platform.OS === 'web') {
  const rootTag = document.getElementById('root') as unknown as RootTag;
  AppRegistry.runApplication('main', { rootTag, initialProps });
} else {
  // A native project made by Expo starts "main" without properties, so they are added here.
  const main = AppRegistry.getRunnable('main');
  AppRegistry.registerRunnable('main', (parameters, displayMode) =>
    main?.({ ...parameters, initialProps }, displayMode),
  );
}
