/** A phone, as the server's methods meet it: it is known by its cookies alone. */

import { make_run, within } from '../example/server/runtime/app.ts';
import type { SeenDB } from '../example/server/runtime/databases.ts';
import { ask_slowly } from '../example/server/runtime/methods.ts';
import { call_method } from '../example/server/runtime/server_methods.ts';
import { Visit } from '../example/server/visit.ts';
import { host_of } from '../example/server/workflows/workflow_host.ts';
import type { AuthorValue } from '../src/lang/contracts/values.ts';
import type { open_server_world } from './server_world.ts';

type Properties = Record<string, AuthorValue>;

export function server_phone({
  sessions,
  ...hosts
}: ReturnType<typeof open_server_world>['hosts']) {
  // The jar outlives single runs: `request` sends what it holds, and `run` stores what the reply
  // sets, so a sign-in in one run holds for the next. Another phone needs another call of
  // `server_phone`.
  const cookies = new Map<string, string>();
  const cookie = () => [...cookies].map((pair) => pair.join('=')).join('; ');
  const request = () => new Request('http://shop', { headers: { cookie: cookie() } });
  return {
    cookie,
    request,
    user: () => sessions.user(request()),
    /** What the server does for an action whose properties have these values. */
    async run(
      name: string,
      given: Properties | ((db: SeenDB) => Properties) = {},
      token?: string,
      more = {},
    ): Promise<AuthorValue> {
      const visit = new Visit(request(), sessions);
      const call = { name: 'call', visit, mobile_password_reset_token: token };
      const { host } = host_of(call, hosts);
      const run = make_run(host, 'UTC');
      const ask = ask_slowly(host, run.waits, name);
      // Given as a function, the properties are made with the database of this very run, so that
      // things read from it can be passed.
      const properties = typeof given === 'function' ? given(run.db) : given;
      const context = { frozen_state: new Map() };
      // What `more` has comes last and so replaces fields of the same name.
      const step = { properties, host, ask, from_outside: {}, context, ...more };
      const result = await run.waits.until_ready(
        () =>
          within(run, () =>
            host.together(() => {
              const made = call_method(name, step as never);
              // Writes go out within the same `together` as the call that made them.
              run.db.whole.write();
              return made;
            }),
          ),
        (question) => question(),
      );
      for (const set of visit.reply({}).headers.getSetCookie()) {
        // Of 'sid=abc; Path=/' the name 'sid' and the value 'abc' are kept. An empty value takes
        // the cookie out of the jar; expiry dates are not looked at.
        const [, key = '', value = ''] = /^([^=]+)=([^;]*)/.exec(set) ?? [];
        if (value) cookies.set(key, value);
        else cookies.delete(key);
      }
      return result;
    },
  };
}
