/*
 * Compares the event names in two source texts, found by a regular expression, so that a name
 * changed in the library fails here instead of leaving gestures unheard.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';

const listens_for = (file: string) =>
  Array.from(readFileSync(file, 'utf8').matchAll(/addListener\(\s*'(\w+)'/g), ([, name]) => name);

/** No type has these names. */
test('gestures are heard by the names that the library listens for', () => {
  const library =
    'node_modules/react-native-gesture-handler/src/handlers/gestures/eventReceiver.ts';
  const names = listens_for('src/platform/gesture_device.ts');
  // Two empty lists would be equal, too, if the pattern found nothing.
  expect(names).toHaveLength(2);
  expect(names).toEqual(listens_for(library));
});
