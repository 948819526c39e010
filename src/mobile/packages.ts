/*
 * Gives plugin code the packages it may load on a phone, as a table from package name to a
 * function that requires the module. The shared packages are spread in first, so an entry below
 * with the same name would replace the shared one. The requires stand inside functions with their
 * names written out, since the bundler has to find them by reading the code, while a module runs
 * only when its function is called.
 */
import { on_demand } from '@/u/shared/on_demand';
import { shared_packages } from './shared_packages';

/** What plugins may use on a phone, by the names of the packages. Each is loaded when code asks for it. */
export const packages = on_demand<unknown>({
  ...shared_packages,

  'react-native-svg': () => require('react-native-svg'),
  '@react-navigation/stack': () => require('@react-navigation/stack'),
  'react-native-redash': () => require('react-native-redash'),
  'expo-linear-gradient': () => require('expo-linear-gradient'),
  'expo-image-picker': () => require('expo-image-picker'),
  'expo-media-library': () => require('expo-media-library'),
  'expo-camera': () => require('expo-camera'),
  'expo-video': () => require('expo-video'),
  'expo-audio': () => require('expo-audio'),
  'react-native-maps': () => require('react-native-maps'),
  'react-native-webview': () => require('react-native-webview'),
  '@react-native-community/datetimepicker': () => require('@react-native-community/datetimepicker'),
  'react-native-modal-datetime-picker': () => require('react-native-modal-datetime-picker'),
  'expo-location': () => require('expo-location'),
  'expo-notifications': () => {
    // Tells the library's push service of new device tokens. Of what is only handed on, none runs by itself.
    require('expo-notifications/build/DevicePushTokenAutoRegistration.fx');
    // Only this value reaches the plugin: the require above is there for what it does as it loads,
    // and its result is dropped.
    return require('expo-notifications');
  },
  'expo-clipboard': () => require('expo-clipboard'),
  'expo-document-picker': () => require('expo-document-picker'),
  'expo-secure-store': () => require('expo-secure-store'),
  'expo-status-bar': () => require('expo-status-bar'),
  'expo-constants': () => require('expo-constants'),
  'expo-localization': () => require('expo-localization'),
  '@react-native-community/netinfo': () => require('@react-native-community/netinfo'),
  'expo-auth-session': () => require('expo-auth-session'),
  'expo-linking': () => require('expo-linking'),
  'react-native-mmkv': () => require('react-native-mmkv'),
  'expo-file-system': () => require('expo-file-system'),
  'expo-crypto': () => require('expo-crypto'),
  pako: () => require('pako'),
  // The key is the plain name that plugins ask for, but the module is the package's browser build,
  // since the main entry requires modules of Node such as zlib.
  pngjs: () => require('pngjs/browser'),
  pixelmatch: () => require('pixelmatch'),
  '@bbob/react': () => require('@bbob/react'),
  'expo-asset': () => require('expo-asset'),
  'expo-updates': () => require('expo-updates'),
  '@sentry/react-native': () => require('@sentry/react-native'),
  'posthog-react-native': () => require('posthog-react-native'),
});
