/*
 * Ends a server while a payment it has asked for still hangs. A local HTTP service plays the
 * payment provider, and two promises fix the order: one tells the test that the service was asked,
 * the other holds its answer back until the test decides.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, expect, test } from 'vitest';
import type { ApiCallDefinition } from '../../src/lang/contracts/api_definition.ts';
import { actions, result, workflow } from '../../test/workflows.ts';
import { startServer } from './server.ts';

const { promise: asked, resolve: hear } = Promise.withResolvers<void>();
const { promise: decided, resolve: decide } = Promise.withResolvers<void>();
const service = createServer(async (_, reply) => {
  hear();
  await decided;
  reply.end('"paid"');
});
// Port 0 lets the system pick a free one, which the test reads from address().
await new Promise<void>((resolve) => service.listen(0, '127.0.0.1', resolve));
afterAll(() => service.close());

test('a server that is to end waits for the payment that it has begun, and takes no other', async () => {
  const url = `http://127.0.0.1:${(service.address() as AddressInfo).port}/`;
  const charge: ApiCallDefinition = {
    name: 'Charge',
    method: 'post',
    publish_as: 'action',
    data_type: 'text',
    initialized: true,
    no_types: true,
    url,
  };
  const pay = workflow(
    'APIEvent',
    { wf_name: 'pay', auth_unecessary: true },
    actions(
      ['apiconnector2-shop.charge', {}, 'charged'],
      ['APIReturnData', { return_plain_text: true, text: result('charged') }],
    ),
  );
  const server = await startServer({
    app: {
      _id: 'shop',
      app_version: 'live',
      api: { pay: { id: 'pay', ...pay } },
      settings: {
        client_safe: {
          kestro_version: 30,
          exposes_wf_api: true,
          plugins: { apiconnector2: true },
          apiconnector2_apis: { shop: { human: 'Shop', calls: { charge } } },
        },
      },
    },
  });
  const call = () => fetch(`${server.url}/api/1.1/workflow/pay`, { method: 'POST' });
  const paid = call();
  await asked;
  // The service asks again, because it has heard nothing yet.
  const again = call();
  // Time for the second call to reach the server before it begins to end.
  await pause(300);
  // Not awaited yet: the end waits for the payment, which is answered only after decide().
  const ended = server.end();
  await expect(call()).rejects.toThrow('fetch failed');
  decide();
  expect(await (await paid).text()).toBe('"paid"');
  // The repeat had already got in, so it gets an answer, unlike the third call, which finds no
  // connection.
  expect((await again).status).toBe(503);
  await ended;
});
