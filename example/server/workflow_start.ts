import { createHash } from 'node:crypto';
import type {
  OpenServerAction,
  WorkflowCallOutcome,
  WorkflowServerCall,
  WorkflowStartRequest,
} from '../../src/lang/contracts/workflow_start.ts';
import { Refusal } from './refusal.ts';
import type { Routes } from './server.ts';
import type { Sessions } from './sessions.ts';
import { type Became, Visit } from './visit.ts';
import { type World as Hosts, host_of, wire_to } from './workflow_host.ts';
import type { Call, Wire } from './workflows/host.ts';

/** What a call got. Given again, it gets the same, and nothing runs a second time. */
interface Answer {
  /** Of the call: its id alone opens no session. */
  digest: string;
  outcome: WorkflowCallOutcome;
  updates: Record<string, number>;
  /** Who has signed in or out. */
  became?: Became;
}

type RunShare = (call: string, wire: Wire) => string;

interface World extends Hosts {
  sessions: Sessions;
  /** Of the app as the phone runs it, told by its last change, which has the view. */
  runtime: (last_change?: string, view_id?: string) => Promise<RunShare>;
}

const LONGEST_WAIT = 30_000;
const A_MONTH = 30 * 24 * 60 * 60_000;

/** The server's share of the workflows that a phone starts. */
export function workflow_routes(world: World): Routes {
  const { store } = world;
  const answers = store.kept<Answer>('call');
  const steps = store.kept('step');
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

  function run(call: Call, visit: Visit, run_share: RunShare): Answer {
    const id = call.server_call_id;
    const { timezone_string: _, ...own } = call;
    const digest = createHash('sha256').update(JSON.stringify(own)).digest('hex');
    const known = answers.get(id);
    if (known) {
      if (known.digest !== digest)
        throw new Refusal(409, 'ClientError', `Call ${id} was another one`);
      if (known.became) visit.become(known.became.user_id, known.became.stays);
      return known;
    }
    visit.became = undefined;
    const { host, updates } = host_of({ ...call, visit }, world);
    const outcome: WorkflowCallOutcome = JSON.parse(run_share(JSON.stringify(call), wire_to(host)));
    const answer = { digest, outcome, updates, became: visit.became };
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
      const run_share = await world.runtime(common.app_last_change, calls[0]?.page_id);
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
