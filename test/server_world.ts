/** The server's side of workflows within a test, whose actions the test itself may define. */
import type { Definition } from '../example/app/ship.ts';
import { accounts_room } from '../example/server/accounts/room.ts';
import { data_room } from '../example/server/data/room.ts';
import { open_store } from '../example/server/data/store.ts';
import { files } from '../example/server/files/files.ts';
import { uploaders } from '../example/server/files/uploaders.ts';
import { messages_room } from '../example/server/messages/room.ts';
import { open_app } from '../example/server/runtime/app.ts';
import type { Wire } from '../example/server/runtime/host.ts';
import { runtime } from '../example/server/runtime/index.ts';
import { appointments } from '../example/server/workflows/appointments.ts';
import { data_triggers } from '../example/server/workflows/data_triggers.ts';
import { workflow_routes } from '../example/server/workflows/workflow_start.ts';
import core_actions from '../src/core/core_actions/index.ts';
import type { AuthorValue } from '../src/lang/contracts/values.ts';
import type { WorkflowServerCall } from '../src/lang/contracts/workflow_start.ts';
import { UUID } from '../src/u/shared/ids.ts';
import { with_ids } from './workflows.ts';
import type { StoredElements } from './world.ts';

/**
 * What a test gives of its app. The fields that `open_server_world` does not take out by name,
 * here `elements` and `properties`, are spread into the one view.
 */
interface Served {
  user_types?: AuthorValue;
  /** Those of the one view. */
  workflows?: Record<string, AuthorValue>;
  elements?: StoredElements;
  properties?: Record<string, unknown>;
  /** Backend workflows. */
  api?: Record<string, AuthorValue>;
  /** Reusable elements. */
  element_definitions?: StoredElements;
  actions?: Record<string, AuthorValue>;
  /** The public ones. */
  settings?: Record<string, unknown>;
  /** Those that only the server has. */
  secrets?: Record<string, unknown>;
  plugins?: Definition['plugins'];
}

/**
 * What goes with a request beside its calls: `cookie`, `accept`, `run` and `page_url` become
 * headers, the rest is put into the body.
 */
interface More {
  cookie?: string;
  /** The name of the app's run. */
  run?: string;
  wait_for?: object[];
  page_url?: string;
  accept?: string;
  should_stream?: boolean;
  push_notification_token?: { token: string; type: string };
}

/** An app with one view. Only one can be open at a time. */
export function open_server_world({
  user_types = {},
  actions = {},
  element_definitions = {},
  api,
  settings = {},
  secrets = {},
  plugins,
  workflows,
  ...shown
}: Served) {
  const view = {
    ...{ id: 'view', name: 'view', type: 'Page', is_mobile_view: true },
    workflows: with_ids(workflows),
    ...shown,
  };
  const definition = {
    _id: 'test-app',
    app_version: 'live',
    user_types,
    mobile_views: { view },
    element_definitions,
    api: with_ids(api),
    plugins,
    settings: { client_safe: { kestro_version: 30, ...settings }, secure: secrets },
  };
  // The shared table of core actions itself is changed: a test's action replaces a core one of the
  // same name and is still there for worlds opened later in this process.
  Object.assign(core_actions, actions);
  open_app(definition);
  const store = open_store();
  const served = { definition };
  const users = accounts_room(store, served);
  const { ask, privacy, ready } = data_room({
    ...users,
    store,
    live: served,
    test: { definition, ready: async () => {} },
    open: async () => runtime,
  });
  const messages = messages_room(store, {});
  const own_appointments = appointments(store);
  store.follow_writes(data_triggers({ appointments: own_appointments, served: () => definition }));
  const hosts = {
    ...users,
    store,
    ask,
    files: files({ ...users, store, privacy, uploaders: uploaders(() => [definition]) }),
    appointments: own_appointments,
    outbox: messages.outbox,
    url: 'https://shop.example',
  };
  let dies: When | undefined;
  const routes = workflow_routes({
    ...hosts,
    // The routes get the real runtime with `run` alone replaced, so that a test can have a run
    // die.
    runtime: async () => ({
      ...runtime,
      async run(call, wire, tell) {
        const when = dies;
        // Cleared before anything is awaited, so one `die` hits one run and a retry after it goes
        // through.
        dies = undefined;
        if (when === 'at a call') return die_at_call(call, wire);
        const outcome = await runtime.run(call, wire, tell);
        // The run has been carried out by now, and its outcome alone is lost: the caller gets an
        // error for work that is done.
        if (when) throw new Error('The process has died');
        return outcome;
      },
    }),
  });

  /** Sends calls as a phone does. */
  async function send(calls: WorkflowServerCall[], more: More = {}): Promise<Response> {
    const { cookie = '', run = '', page_url = '', accept = '', wait_for = [], ...told } = more;
    const request = new Request('http://shop/workflow/start', {
      method: 'POST',
      headers: { cookie, accept, 'x-kestro-pl': run, 'x-kestro-r': page_url },
      body: JSON.stringify({ calls, wait_for, timezone_string: 'UTC', ...told }),
    });
    await ready('live');
    return routes['POST /workflow/start']?.(request, '') as Promise<Response>;
  }

  return {
    store,
    mails: messages.mails,
    pushes: messages.pushes,
    hosts,
    /** The next run is cut short, unless told otherwise when its last step is done. */
    die(when: When = 'at the end') {
      dies = when;
    },
    send,
    /** Gives what comes of calls, each with its outcome. */
    async start(calls: WorkflowServerCall[], more?: More) {
      const reply = await send(calls, more);
      const answers = (await reply.json()) as AuthorValue;
      // Answers are keyed by `server_call_id`; `outcomes` puts them in the order of `calls`. Of
      // the first cookie set, 'name=value' is kept without its attributes, ready to be given as
      // `cookie` to the next `start`.
      return {
        answers,
        outcomes: calls.map(({ server_call_id }) => answers[server_call_id]),
        cookie: reply.headers.get('set-cookie')?.split(';')[0],
      };
    },
  };
}

type When = 'at the end' | 'at a call';

/** As soon as the run has begun to call an outside service, nothing more comes of it. */
const die_at_call = (call: string, wire: Wire): Promise<string> =>
  new Promise((_, reject) => {
    // Turns true once 'note_calling' has been asked. The `together` around it still finishes and
    // then rejects the promise; what the run asks afterwards throws in `alive`. There is no
    // resolve, so the promise stays pending for a run that does not note a call within `together`.
    let is_calling = false;
    const alive = () => {
      if (is_calling) throw new Error('The process has died');
    };
    const dying: Wire = {
      ...wire,
      ask(name, args) {
        alive();
        const answer = wire.ask(name, args);
        // Set after the real `ask`, so the note itself still reaches the host.
        is_calling = name === 'note_calling';
        return answer;
      },
      together(fn) {
        alive();
        const made = wire.together(fn);
        if (is_calling) reject(new Error('The process has died'));
        return made;
      },
    };
    // How the run itself ends does not matter here, since the promise is settled in `together`;
    // without the catch its error would be an unhandled rejection.
    runtime.run(call, dying).catch(() => {});
  });

/**
 * A call from the one view with fresh ids, so two calls made here differ in them. To send the same
 * call again, as a phone does after a failure, pass the same object or repeat its ids through
 * `more`, which replaces the defaults.
 */
export const call = (
  item_id: string,
  more: Partial<WorkflowServerCall> = {},
): WorkflowServerCall => ({
  item_id,
  run_id: UUID(),
  server_call_id: UUID(),
  element_id: 'view',
  page_id: 'view',
  client_state: { values: {}, element_state: {}, other_data: {} },
  uid_generator: { timestamp: Date.now(), seed: 5 },
  random_seed: 0.5,
  current_date_time: Date.now(),
  current_wf_params: {},
  ...more,
});
