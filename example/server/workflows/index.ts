/*
 * Lets an app be run from across a border over which definitions, calls and questions travel as
 * JSON text. Opening an app comes first, and then its runtime answers. For each call a host is
 * built over the wire that came with it, so what a workflow asks of its host becomes a message and
 * the answer is read back into a value.
 */
import { from_json_client } from '@/u/shared/errors';
import { appData } from '../../app/index.ts';
import { open_app } from './app.ts';
import { holds } from './conditions.ts';
import type { AppRuntime, Host, OpenApp, ShipApp, Wire } from './host.ts';
import { run_call } from './run.ts';

export const open: OpenApp = (definition) => {
  open_app(JSON.parse(definition));
  return runtime;
};

/** Of the one app that is open here. */
export const runtime: AppRuntime = {
  run: async (call, wire) => JSON.stringify(await run_call(JSON.parse(call), host_over(wire))),
  holds: (condition, thing, wire) =>
    holds(JSON.parse(condition), JSON.parse(thing), host_over(wire)),
};

export const app_data: ShipApp = (definition, base_url) =>
  JSON.stringify(appData(base_url, JSON.parse(definition)));

/** Those members of `SlowHost`. */
const SLOW = ['user_with', 'hash_password', 'random_password'];

export function host_over(wire: Wire): Host {
  const read = (answer: string) => {
    const { value, error } = JSON.parse(answer);
    // An error crosses the wire as data and is thrown again here, so the caller meets it where it
    // asked.
    if (error) throw from_json_client(error);
    return value;
  };
  const members: Record<string, unknown> = {
    // A function can't be written as JSON, so this member hands it to the wire directly.
    together: <T>(fn: () => T): T => wire.together(fn),
    ...Object.fromEntries(
      SLOW.map((name) => [
        name,
        async (...args: unknown[]) => read(await wire.ask_slowly(name, JSON.stringify(args))),
      ]),
    ),
  };
  // Whatever name is not in `members` becomes a question: `host.push(ids, message)` asks for
  // 'push' with `[ids, message]` as JSON. These answers come at once, those of `SLOW` as promises.
  return new Proxy({} as Host, {
    get: (_, name: string) =>
      members[name] ?? ((...args: unknown[]) => read(wire.ask(name, JSON.stringify(args)))),
  });
}
