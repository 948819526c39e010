/*
 * Puts a border of text round the open app: calls and results cross it as JSON, while the
 * functions behind it work on parsed values. `open` has to come first, since the members of
 * `runtime` work on the app that it opens. What they need from outside goes the other way, through
 * a `Wire` that `host_over` presents as a `Host`.
 */
import type { StreamEvent } from '@/lang/contracts/stream';
import { expand_object } from '@/lang/json/shrinks';
import type { Action } from '@/lang/workflow/Action';
import { or_throw } from '@/lib';
import { from_json_client } from '@/u/shared/errors';
import { appData } from '../../app/index.ts';
import { ship } from '../../app/ship.ts';
import { open_app } from './app.ts';
import { called_workflow, given_to } from './called.ts';
import { holds } from './conditions.ts';
import type { AppForms, AppRuntime, Host, OpenApp, ShipApp, TellText, Wire } from './host.ts';
import { call_outside } from './outside_calls.ts';
import { page_words } from './page_words.ts';
import { run_planned } from './planned.ts';
import { run_call } from './run.ts';
import type { Tell } from './run_results.ts';
import { told_error } from './told_error.ts';

export const open: OpenApp = (definition, storage) => {
  open_app(JSON.parse(definition), storage);
  return runtime;
};

/** Of the one app that is open here. */
export const runtime: AppRuntime = {
  run: async (call, wire, tell) =>
    JSON.stringify(await run_call(JSON.parse(call), host_over(wire), tell && tell_over(tell))),
  run_planned: async (call, wire, recurs) =>
    JSON.stringify(await run_planned(JSON.parse(call), host_over(wire), recurs)),
  called_workflow,
  // A failure is handed back as data here, in the place of `parameters`, so the caller has to look
  // for `error` in the answer.
  given_to(event_id, asked, wire) {
    try {
      return JSON.stringify({ parameters: given_to(event_id, JSON.parse(asked), host_over(wire)) });
    } catch (error) {
      return JSON.stringify({ error: told_error(error) });
    }
  },
  // One action that requires cookies is enough to refuse the whole list. An id without an item
  // counts as able to stream, and so does an empty list.
  can_stream: (item_ids) =>
    item_ids.every((id) => {
      const item = or_throw().app().workflow_item(id);
      return !item
        ?.event()
        .actions()
        .some((action: Action) => action.requires_cookies());
    }),
  async call_outside(request, wire, tell) {
    try {
      const stream = tell && ((event: StreamEvent) => tell_over(tell)('call', event));
      return JSON.stringify(await call_outside(JSON.parse(request), host_over(wire), stream));
    } catch (error) {
      return JSON.stringify({ error: told_error(error) });
    }
  },
  holds: (condition, thing, wire) => holds(condition, JSON.parse(thing), host_over(wire)),
  page_words: (page, names, reader, wire) =>
    JSON.stringify(page_words(page, names, reader, host_over(wire))),
};

export const app_data: ShipApp = (definition, base_url) =>
  JSON.stringify(appData(base_url, JSON.parse(definition)));

export const forms: AppForms = {
  stored: (definition) => JSON.stringify(ship(JSON.parse(definition), true).appjson),
  readable: (stored) => JSON.stringify(expand_object(JSON.parse(stored))),
};

const tell_over =
  (tell: TellText): Tell =>
  (step, { event, data }) => {
    // `JSON.stringify` turns an Error into `{}`, as its message is not enumerable, so a failure is
    // put into words first. The event itself stays as it was.
    const is_failure = typeof data === 'object' && data.type === 'raw';
    const told = is_failure ? { ...data, data: told_error(data.data) } : data;
    tell(step, JSON.stringify({ event, data: told }));
  };

/** Those members of `SlowHost`. */
const SLOW = [
  'read_file',
  'user_with',
  'hash_password',
  'random_password',
  'check_code',
  'one_time_codes',
];

/**
 * Arguments travel as a JSON list, so they have to survive that: a Date arrives as a text, and
 * `undefined` as null.
 */
function host_over(wire: Wire): Host {
  const read = (answer: string) => {
    const { value, error } = JSON.parse(answer);
    if (error) throw from_json_client(error);
    return value;
  };
  const members: Record<string, unknown> = {
    // A function cannot be written as JSON, so this one goes to the wire directly.
    together: <T>(fn: () => T): T => wire.together(fn),
    ...Object.fromEntries(
      SLOW.map((name) => [
        name,
        async (...args: unknown[]) => read(await wire.ask_slowly(name, JSON.stringify(args))),
      ]),
    ),
  };
  // Whatever name is read yields a function, even `then`. So a host must not be awaited or
  // returned from an async function: it would be taken for a promise.
  return new Proxy({} as Host, {
    get: (_, name: string) =>
      members[name] ?? ((...args: unknown[]) => read(wire.ask(name, JSON.stringify(args)))),
  });
}
