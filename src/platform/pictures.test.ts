/*
 * Checks which options reach the picker's library, with that library replaced.
 */
import { expect, test, vi } from 'vitest';

/**
 * Vitest lifts the mocks above the imports, so what they use must be lifted as well, or it
 * wouldn't exist yet.
 */
const asked = vi.hoisted(() => vi.fn());
vi.mock('expo-media-library', () => ({}));
vi.mock('expo-image-picker', () => ({
  launchImageLibraryAsync: asked,
  UIImagePickerPreferredAssetRepresentationMode: { Compatible: 'compatible' },
}));

import { launchImageLibraryAsync } from './pictures.ts';

test('an iPhone gives its pictures in a form that browsers show', async () => {
  await launchImageLibraryAsync({ allowsMultipleSelection: true });
  expect(asked).toHaveBeenCalledExactlyOnceWith({
    allowsMultipleSelection: true,
    preferredAssetRepresentationMode: 'compatible',
  });
});
