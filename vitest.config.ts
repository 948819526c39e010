import { defineConfig } from 'vitest/config';

export default defineConfig({
  define: { __DEV__: 'false' },
  resolve: {
    tsconfigPaths: true,
    extensions: ['.web.tsx', '.web.ts', '.web.js', '.tsx', '.ts', '.mjs', '.js', '.json'],
    alias: {
      'react-native': 'react-native-web',
      '@react-native/assets-registry/registry': 'react-native-web/dist/modules/AssetRegistry',
      'react-native-svg': 'react-native-svg/lib/module/index.js',
      'expo-image': new URL('test/expo_image.tsx', import.meta.url).pathname,
    },
  },
  test: {
    // Their modules find each other only through a bundler.
    server: { deps: { inline: [/react-native-(gesture-handler|reanimated|worklets|svg)/] } },
    include: ['src/**/*.test.{ts,tsx}', 'example/**/*.test.ts'],
    // Only a busy machine ever needs them.
    testTimeout: 30_000,
    hookTimeout: 30_000,
    expect: { poll: { timeout: 20_000 } },
  },
});
