/*
 * Runs a small shop app on one real server and calls its backend workflows over HTTP, as a payment
 * service, a form, a link and a stranger would. The workflows are put together from stored forms,
 * and the tests compare the status and content of each reply. All tests share the server's data,
 * so each has orders and payment names of its own.
 */
import { afterAll, expect, test } from 'vitest';
import {
  actions,
  fields,
  new_thing,
  result,
  type Step,
  workflow,
} from '../../../test/workflows.ts';
import { is_creator } from '../../app/data.ts';
import { type Message, type Stored, text, value } from '../../app/stored_forms.ts';
import { startServer } from '../server.ts';

/*
 * A shop, and the payment service that tells it of payments.
 */

const field = (type: string) => ({ display: type, value: type });
/**
 * Grants sight of an order to its creator alone. The orders that `write` makes name no creator, so
 * a caller without the token cannot change them.
 */
const owner = { condition: is_creator, permissions: { view_all: true, search_for: true } };
const user_types = {
  user: { fields: {} },
  order: { fields: { paid_number: field('number') }, privacy_role: { owner } },
  payment: { fields: { name_text: field('text') }, privacy_role: {} },
};
const given = (param_id: string, ...messages: Message[]) =>
  value('APIEventParameter', { param_id }, ...messages);

const order = given('order');
/**
 * Reads a field of the given order and adds to it: with 5 in `paid_number` and an `amount` of 5 it
 * yields 10.
 */
const plus = (name: string, args: unknown) => given('order', { name }, { name: 'plus', args });
const same_name = { 0: { key: 'name_text', constraint_type: 'equals', value: given('name') } };
/**
 * Holds while no payment has the given name. It works only because `pay` makes a payment of that
 * name and equal requests run one after the other: the second then counts 1.
 */
const is_new = value(
  'Search',
  { type_to_find: 'custom.payment', constraints: same_name },
  'count',
  { name: 'equals', args: 0 },
);
/**
 * The last step reads `paid_number` from the result of the step called `paid`, so the reply holds
 * the sum after the change.
 */
const pay: Step[] = [
  new_thing('payment', { name_text: given('name') }),
  [
    'ChangeThing',
    { to_change: order, changes: fields({ paid_number: plus('paid_number', given('amount')) }) },
    'paid',
  ],
  [
    'APIReturnData',
    {
      parameters_actions: fields({
        order,
        paid: result('paid', 'paid_number'),
      }),
    },
  ],
];
const parameters = {
  0: { key: 'order', value: 'custom.order' },
  1: { key: 'amount', value: 'number' },
  2: { key: 'name', value: 'text' },
};
/**
 * `more` is spread last, so `hello` can have a `wf_name` that differs from its key and id.
 */
const event = (wf_name: string, more: Stored, ...steps: Step[]) => ({
  [wf_name]: { id: wf_name, ...workflow('APIEvent', { wf_name, ...more }, actions(...steps)) },
});
const say: Step = ['APIReturnData', { return_plain_text: true, text: text('Hi ', given('name')) }];
const open = { auth_unecessary: true };
const link = { ...open, trigger_option: 'get' };
/** The author has shown the workflow a request, and reads what that had. */
const detected = (type: string, fields: Stored) => ({
  parameter_def: 'auto',
  data_type: JSON.stringify({ types: { [type]: { caption: 'Event', fields } } }),
});
/**
 * The amount is looked up along its path, `data` and then `amount`, while the id stands at the top
 * of the body and has no path.
 */
const event_fields = {
  _wf_id: { caption: 'id', ret_ktype: 'text' },
  _wf_amount: { caption: 'amount', ret_ktype: 'number', path: ['data', 'amount'] },
};
const told = (name: string) => given('_wf_request_data', { name });
/**
 * `pay` wants the token and runs once for each payment name. `open_pay` has the same steps without
 * a token or a condition, so it also runs for a name that has been used.
 */
const server = await startServer({
  app: {
    _id: 'shop',
    app_version: 'live',
    user_types,
    mobile_views: {},
    settings: {
      client_safe: { kestro_version: 30, exposes_wf_api: true },
      secure: { api_tokens: { service: { token: 'token of the service' } } },
    },
    api: {
      ...event('pay', { parameters, condition: is_new, return_200_if_not_run: true }, ...pay),
      ...event('open_pay', { ...open, parameters }, ...pay),
      ...event('hello', { ...link, wf_name: 'Hello ', parameters: { 0: parameters[2] } }, say),
      ...event('orders', { ...link, parameters: { 0: { ...parameters[0], is_list: true } } }, [
        'APIReturnData',
        { parameters_actions: fields({ order }) },
      ]),
      ...event('inner', { ...open, expose: false }, say),
      ...event('tell', { ...open, ...detected('tell', event_fields) }, [
        'APIReturnData',
        { parameters_actions: fields({ id: told('_wf_id'), amount: told('_wf_amount') }) },
      ]),
    },
  },
});
afterAll(() => server.close());

const at = (name: string) => `${server.url}/api/1.1/workflow/${name}`;
const token = { authorization: 'Bearer token of the service' };
/**
 * The body goes out as a plain string without a JSON content type. The server reads as JSON
 * whatever is not marked as a form.
 */
const tell = async (name: string, body: object, headers = {}) => {
  const reply = await fetch(at(name), { method: 'POST', body: JSON.stringify(body), headers });
  return [reply.status, await reply.json()];
};
const write = (id: string) =>
  server.write([{ id, type: 'custom.order', changes: { paid_number: 0 } }]);

test('a payment that is told three times at once counts once', async () => {
  write('tea');
  const payment = { order: 'tea', amount: 5, name: 'p1' };
  // Equal bodies share a queue, so the three calls run in turn though they arrive together. One
  // adds 5; the others find payment p1, and `return_200_if_not_run` gives them 200 with nothing in
  // it.
  const replies = await Promise.all([1, 2, 3].map(() => tell('pay', payment, token)));
  expect(replies.sort()).toEqual([
    [200, { order: 'tea', paid: 5 }],
    [200, {}],
    [200, {}],
  ]);
  // Another name makes it another payment, so the same order goes from 5 to 10.
  expect(await tell('pay', { ...payment, name: 'p2' }, token)).toEqual([
    200,
    { order: 'tea', paid: 10 },
  ]);
});

test('a workflow reads the parts of a request that its author has seen once', async () => {
  // The id is 2^53 + 1, which a JavaScript number cannot hold: `JSON.parse` would make it end in
  // 2. It has to come back as text with every digit.
  const body = '{"id": 9007199254740993, "data": {"amount": 5, "more": []}}';
  const reply = await fetch(at('tell'), { method: 'POST', body });
  expect(await reply.json()).toEqual({ id: '9007199254740993', amount: 5 });
});

test('a form starts a workflow, unless it has thousands of fields', async () => {
  write('tart');
  const send = async (more: string) => {
    const body = new URLSearchParams(`order=tart&amount=5&name=p4${more}`);
    const { status } = await fetch(at('open_pay'), { method: 'POST', body });
    return status;
  };
  // Three fields pass, and the form's text `5` serves as a number. With 10,000 fields more, the
  // request is refused.
  expect([await send(''), await send('&a'.repeat(10_000))]).toEqual([200, 400]);
});

test('a link says its words', async () => {
  const reply = await fetch(`${at('hello')}?name=Zoë`);
  // The workflow returns plain text, and the server adds the charset, without which a reader might
  // garble the `ë`.
  const type = 'text/plain; charset=utf-8';
  expect([await reply.text(), reply.headers.get('content-type')]).toEqual(['Hi Zoë', type]);
});

test('where a list is wanted, one is as good as many, but nothing of another type', async () => {
  for (const id of ['milk', 'bread']) write(id);
  server.write([{ id: 'a payment', type: 'custom.payment', changes: {} }]);
  const ask = async (query: string) => (await fetch(`${at('orders')}?${query}`)).json();
  // A name that occurs once in a query arrives as a single text, not as a list, and still has to
  // become a list of one.
  expect(await ask('order=milk')).toEqual({ order: ['milk'] });
  expect(await ask('order=milk&order=bread')).toEqual({ order: ['milk', 'bread'] });
  // The payment does exist, but it is no order. The whole request fails, instead of going on with
  // the milk alone.
  expect(await ask('order=milk&order=a payment')).toHaveProperty('error_class');
});

test('strangers start what is open to them, and change no order that they do not see', async () => {
  write('cake');
  const payment = { order: 'cake', amount: 5, name: 'p3' };
  // Ends with the id of an existing order, and is refused although `name` is a mere text.
  const forged = '1348695171700984260__LOOKUP__cake';
  // Without a token of the app, `pay` answers 401. The token does not help with what cannot be
  // called: `inner` is not exposed, `hello` takes only GET, and `constructor` is a name that plain
  // objects inherit, not a workflow. The 400s are a wrong type, an order that does not exist, the
  // forged name and missing parameters.
  const refused: Array<[status: number, name: string, body: object, headers?: object]> = [
    [401, 'pay', payment],
    [401, 'pay', payment, { authorization: 'Bearer ' }],
    [404, 'inner', payment, token],
    [404, 'hello', payment, token],
    [404, 'constructor', payment, token],
    [400, 'pay', { ...payment, amount: 'much' }, token],
    [400, 'pay', { ...payment, order: 'p1' }, token],
    [400, 'pay', { ...payment, name: forged }, token],
    [400, 'pay', { order: 'cake' }, token],
  ];
  for (const [status, name, body, headers] of refused) {
    // Name and body are compared too, so that a failure shows which row it was.
    expect([name, body, (await tell(name, body, headers))[0]]).toEqual([name, body, status]);
  }
  await tell('open_pay', payment);
  // Both calls may run, as `open_pay` has no condition. That 5 is paid and not 10 shows that the
  // call without a token left the order as it was.
  expect(await tell('open_pay', payment, token)).toEqual([200, { order: 'cake', paid: 5 }]);
});
