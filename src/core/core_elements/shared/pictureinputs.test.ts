/*
 * Opens a view with one file input per case and compares what `process_upload_security` returns
 * for its properties. Both storages are registered with the same class, but the app's settings
 * name just one, so the cases tell a registered plugin from one that the app has.
 */
import '@/mobile/prelude';
import { expect, test } from 'vitest';
import '..';
import type { ElementInstance } from '@/core/element_instance';
import { register_plugin } from '@/services/shared/plugin_registry';
import { open_view, source } from '../../../../test/world.ts';
import { registered_elements } from '../core_elements_utilities/element_registry';
import { process_upload_security } from './pictureinputs';

class Storage {
  authenticator = () => null;
  file_upload = { fields: [{ name: 'folder' }] };
}
register_plugin('own_storage', { cls: Storage });
register_plugin('other_storage', { cls: Storage });

const owner = { type: 'Owner' };

test.each([
  [{}, { public: true, service: 'kestro' }],
  [
    { private: true, attach_to: owner },
    { attach_to: 'emma', service: 'kestro' },
  ],
  [{ private: true }, { service: 'kestro' }],
  [
    { service: 'own_storage', folder: 'covers' },
    { public: true, service: 'own_storage', folder: 'covers' },
  ],
  // The app has it no longer.
  [
    { service: 'other_storage', folder: 'covers' },
    { public: true, service: 'other_storage' },
  ],
])('an uploader with %j tells the storage %j', (properties, told) => {
  const [uploader] = open_view(
    { uploader: { type: 'FileInput', properties } },
    {
      definitions: { 'Element:FileInput': registered_elements.FileInput },
      sources: { Owner: source('null', () => ({ _id: () => 'emma' })) },
      app: { settings: { client_safe: { plugins: { own_storage: true } } } },
    },
  ).children;
  // `toEqual` ignores keys whose value is undefined, so the private uploader without `attach_to`
  // matches an expected record that leaves the key out.
  expect(process_upload_security(uploader as ElementInstance)).toEqual(told);
});
