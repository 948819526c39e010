/** The server's side of workflows within a test, whose actions the test itself may define. */
import { accounts } from '../example/server/accounts.ts';
import { open_database } from '../example/server/database.ts';
import { files } from '../example/server/files.ts';
import type { Mail } from '../example/server/mails.ts';
import { privacy } from '../example/server/privacy.ts';
import { role_conditions } from '../example/server/role_conditions.ts';
import { sessions } from '../example/server/sessions.ts';
import { open_store } from '../example/server/store.ts';
import { watched_searches } from '../example/server/watched_searches.ts';
import { workflow_routes } from '../example/server/workflow_start.ts';
import { open_app } from '../example/server/workflows/app.ts';
import { runtime } from '../example/server/workflows/index.ts';
import core_actions from '../src/core/core_actions/index.ts';
import type { AuthorValue } from '../src/lang/contracts/values.ts';
import type { WorkflowServerCall } from '../src/lang/contracts/workflow_start.ts';
import { UUID } from '../src/u/shared/ids.ts';
import type { StoredElements } from './world.ts';

interface Served {
  user_types?: AuthorValue;
  /** Those of the one view. */
  workflows?: StoredElements;
  elements?: StoredElements;
  properties?: Record<string, unknown>;
  /** Reusable elements. */
  element_definitions?: StoredElements;
  actions?: Record<string, AuthorValue>;
  /** The public ones. */
  settings?: Record<string, unknown>;
}

/** An app with one view. Only one can be open at a time. */
export function open_server_world({
  user_types = {},
  actions = {},
  element_definitions = {},
  settings = {},
  ...shown
}: Served) {
  const view = { id: 'view', name: 'view', type: 'Page', is_mobile_view: true, ...shown };
  const definition = {
    ...{ _id: 'test-app', app_version: 'live', user_types, mobile_views: { view } },
    element_definitions,
    settings: { client_safe: { kestro_version: 30, ...settings } },
  };
  Object.assign(core_actions, actions);
  open_app(definition);
  const store = open_store();
  const served = { definition };
  const world = {
    ...{ store, sessions: sessions(store), accounts: accounts(store) },
    privacy: privacy(served, (...asked) => roles.meets(...asked)),
  };
  const ask = open_database({ ...world, searches: watched_searches(world) });
  const roles = role_conditions({ store, served, ask, open: async () => runtime });
  const mails: Mail[] = [];
  const hosts = {
    ...world,
    ask,
    files: files(world),
    devices: new Map<string, string>(),
    send: (mail: Mail) => void mails.push(mail),
    url: () => 'https://shop.example',
  };
  let dies = false;
  const routes = workflow_routes({
    ...hosts,
    runtime: async () => ({
      ...runtime,
      async run(call, wire) {
        const outcome = await runtime.run(call, wire);
        if (!dies) return outcome;
        dies = false;
        throw new Error('The process has died');
      },
    }),
  });

  return {
    store,
    mails,
    hosts,
    /** The next call is cut short when its last step is done. */
    die() {
      dies = true;
    },
    /** Sends calls as a phone does. */
    async start(
      calls: WorkflowServerCall[],
      { cookie = '', wait_for = [] as object[], page_url = '' } = {},
    ) {
      const body = JSON.stringify({ calls, wait_for, timezone_string: 'UTC' });
      const request = new Request('http://shop/workflow/start', {
        ...{ method: 'POST', headers: { cookie, 'x-kestro-r': page_url }, body },
      });
      await roles.ready();
      const reply = await routes['POST /workflow/start']?.(request, '');
      const answers = (await reply?.json()) as AuthorValue;
      return {
        answers,
        outcomes: calls.map(({ server_call_id }) => answers[server_call_id]),
        cookie: reply?.headers.get('set-cookie')?.split(';')[0],
      };
    },
  };
}

export const call = (
  item_id: string,
  more: Partial<WorkflowServerCall> = {},
): WorkflowServerCall => ({
  ...{ item_id, run_id: UUID(), server_call_id: UUID(), element_id: 'view', page_id: 'view' },
  client_state: { values: {}, element_state: {}, other_data: {} },
  ...{ uid_generator: { timestamp: Date.now(), seed: 5 }, random_seed: 0.5 },
  ...{ current_date_time: Date.now(), current_wf_params: {} },
  ...more,
});
