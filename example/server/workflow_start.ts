import { createHash } from 'node:crypto';
import type {
  OpenServerAction,
  WorkflowCallOutcome,
  WorkflowServerCall,
  WorkflowStartRequest,
} from '../../src/lang/contracts/workflow_start.ts';
import { print_log } from './bug.ts';
import type { AskDatabase } from './database.ts';
import { error_record, Refusal } from './refusal.ts';
import type { Routes } from './server.ts';
import type { Sessions } from './sessions.ts';
import type { Change, Store } from './store.ts';
import { Visit } from './visit.ts';
import type { Call, Done, Host, Stop, Wire } from './workflows/host.ts';

/** What a call got. Given again, it gets the same, and nothing runs a second time. */
interface Answer {
  /** Of the call: its id alone opens no session. */
  digest: string;
  outcome: WorkflowCallOutcome;
  updates: Record<string, number>;
  /** Present when the call has signed somebody in or out. */
  became?: { user_id?: string };
}

interface World {
  store: Store;
  sessions: Sessions;
  ask: AskDatabase;
  runtime: () => Promise<(call: string, wire: Wire) => string>;
}

const LONGEST_WAIT = 30_000;
const A_MONTH = 30 * 24 * 60 * 60_000;

/** The server's share of the workflows that a phone starts. */
export function workflow_routes(world: World): Routes {
  const { store } = world;
  const answers = store.kept<Answer>('call');
  const steps = store.kept<Done>('step');
  // The ids begin with the time.
  for (const kind of ['call', 'step', 'stop']) {
    store.kept(kind).drop_before(String(Date.now() - A_MONTH));
  }
  const waiting = new Set<() => void>();

  /** An earlier call may still be on its way. */
  async function wait_for(actions: OpenServerAction[]): Promise<void> {
    const end = Date.now() + LONGEST_WAIT;
    const is_open = () => actions.some(({ server_call_id }) => !answers.get(server_call_id));
    while (is_open() && Date.now() < end) {
      await new Promise<void>((resolve) => {
        const timer = setTimeout(resolve, end - Date.now());
        const go_on = () => {
          clearTimeout(timer);
          waiting.delete(go_on);
          resolve();
        };
        waiting.add(go_on);
      });
    }
  }

  function run(call: Call, visit: Visit, run_share: Awaited<ReturnType<World['runtime']>>): Answer {
    const id = call.server_call_id;
    const { timezone_string: _, ...own } = call;
    const digest = createHash('sha256').update(JSON.stringify(own)).digest('hex');
    const known = answers.get(id);
    if (known) {
      if (known.digest !== digest)
        throw new Refusal(409, 'ClientError', `Call ${id} was another one`);
      if (known.became) visit.become(known.became.user_id);
      return known;
    }
    const before = visit.user_id;
    const { host, updates } = host_of(id, visit, world);
    const outcome: WorkflowCallOutcome = JSON.parse(run_share(JSON.stringify(call), wire_to(host)));
    const { user_id } = visit;
    const answer = { digest, outcome, updates, ...(user_id !== before && { became: { user_id } }) };
    store.together(() => {
      answers.put(id, answer);
      for (const [key] of steps.under(`${id} `)) steps.drop(key);
    });
    for (const go_on of [...waiting]) go_on();
    return answer;
  }

  return {
    'POST /workflow/start': async (request) => {
      const { calls, wait_for: open, ...common } = (await request.json()) as WorkflowStartRequest;
      const run_share = await world.runtime();
      await wait_for(open);
      const visit = new Visit(request, world.sessions);
      const object_updates: Record<string, number> = {};
      const outcomes = calls.map((call: WorkflowServerCall) => {
        const { outcome, updates } = run({ ...common, ...call }, visit, run_share);
        Object.assign(object_updates, updates);
        return [call.server_call_id, outcome];
      });
      return visit.reply({ object_updates, ...Object.fromEntries(outcomes) });
    },
  };
}

function host_of(server_call_id: string, visit: Visit, { store, ask }: World) {
  const steps = store.kept<Done>('step');
  const stops = store.kept<Stop & { user_id?: string }>('stop');
  const updates: Record<string, number> = {};
  /** Steps that have changed nothing are noted with the next that does. */
  const unnoted = new Map<string, Done>();
  let has_changed = false;

  const host: Host = {
    together: (fn) =>
      store.together(() => {
        const result = fn();
        if (has_changed)
          for (const [path, done] of unnoted) steps.put(`${server_call_id} ${path}`, done);
        if (has_changed) unnoted.clear();
        has_changed = false;
        return result;
      }),
    user_id: () => visit.user_id ?? null,
    ask_database: (command, body, sees_all) =>
      ask(command, body, { user_id: visit.user_id, database: visit.database, sees_all }),
    write(changes: Change[]) {
      has_changed = true;
      Object.assign(updates, store.write(changes, visit.database));
    },
    done: () =>
      Object.fromEntries(
        steps
          .under(`${server_call_id} `)
          .map(([key, done]) => [key.slice(server_call_id.length + 1), done]),
      ),
    note_done: (path, done) => void unnoted.set(path, done),
    take_stop(run_id) {
      const stop = stops.get(run_id);
      if (!stop || stop.user_id !== visit.user_id) return null;
      has_changed = true;
      stops.drop(run_id);
      return stop;
    },
    note_stop(run_id, stop) {
      has_changed = true;
      stops.put(run_id, { ...stop, user_id: visit.user_id });
    },
    log: print_log,
  };
  return { host, updates };
}

/** Members are asked for by name. What they throw is told, not thrown, into the other world. */
function wire_to(host: Host): Wire {
  const members = host as unknown as Record<string, (...args: unknown[]) => unknown>;
  return {
    together: (fn) => host.together(fn),
    ask(name, args) {
      try {
        return JSON.stringify({ value: members[name]?.(...JSON.parse(args)) ?? null });
      } catch (error) {
        return JSON.stringify({ error: error_record(error) });
      }
    },
  };
}
