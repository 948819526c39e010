import '@/mobile/prelude';
import { beforeEach, expect, test, vi } from 'vitest';
import '@/core/core_elements';
import { told_by } from '../../../example/app/stored_forms.ts';
import { actions, open_workflows, set_state, workflow } from '../../../test/workflows.ts';

/** What was written to the device. */
const written = vi.fn();
vi.stubGlobal('local_storage_fallback', (method: string, key?: string, text?: string) => {
  if (method === 'set' && key?.includes('unsaved_change_')) written(text);
});
beforeEach(() => written.mockClear());

test.each([
  [false, 'is kept until the server has it'],
  [true, 'is not to be found on the device when it is a password'],
])('what is typed (secret: %s) %s', async (secret) => {
  const typed = told_by('typed', 'get_data');
  const send = workflow('ButtonClicked', {}, actions(['Send'], set_state('text', typed)));
  const opened = open_workflows(
    { send },
    {
      states: { text: 'text' },
      elements: { typed: { type: 'Field', properties: { secret } } },
      definitions: { 'Action:Send': { field_names: {}, server_method: 'send_email' } },
    },
  );
  opened.find('typed').state('value', 'battery staple');
  await opened.run('send');
  await vi.waitFor(() => expect(opened.requests).toHaveLength(1));
  expect(JSON.stringify(opened.requests)).toContain('battery staple');
  expect(written.mock.calls.length > 0).toBe(!secret);
});
