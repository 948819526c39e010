/*
 * Starts one server for the whole run, posts a single workflow call to it over HTTP and prints the
 * reply as indented JSON.
 */
import { afterAll, expect, test } from 'vitest';
import type { WorkflowServerCall, WorkflowStartReply } from '@/lang/contracts/workflow_start';
import { UUID } from '@/u/shared/ids';
import { startServer } from './server.ts';

const server = await startServer();
afterAll(() => server.close());

/**
 * Fresh ids make each call a new one to the server, which would answer a known `server_call_id`
 * from what it has kept. Fields in `more` replace the defaults.
 */
const call = (item_id: string, more: Partial<WorkflowServerCall> = {}): WorkflowServerCall => ({
  item_id,
  run_id: UUID(),
  server_call_id: UUID(),
  element_id: 'book_save',
  page_id: 'add_book',
  client_state: { values: {}, element_state: {}, other_data: {} },
  uid_generator: { timestamp: Date.now(), seed: 5 },
  random_seed: 0.5,
  current_date_time: Date.now(),
  current_wf_params: {},
  ...more,
});

async function start(calls: WorkflowServerCall[], cookie = ''): Promise<WorkflowStartReply> {
  // With nothing in `wait_for`, the server starts the calls without waiting for earlier ones.
  const body = { calls, wait_for: [], timezone_string: 'Europe/Berlin' };
  const reply = await fetch(`${server.url}/workflow/start`, {
    method: 'POST',
    headers: { cookie },
    body: JSON.stringify(body),
  });
  return reply.json();
}

test('x', async () => {
  const one = call('book_save_pressed');
  const reply = await start([one]);
  console.log(JSON.stringify(reply, null, 1));
});
