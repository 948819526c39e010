import { createHash } from 'node:crypto';
import { NO_USER } from '../../src/constants/db.ts';
import type {
  OpenServerAction,
  WorkflowCallOutcome,
} from '../../src/lang/contracts/workflow_start.ts';
import { body_of } from './body.ts';
import { accepts_stream, event_stream, tell_child } from './event_stream.ts';
import { reader_of } from './reader.ts';
import { error_record, Refusal, SIGN_IN_FIRST } from './refusal.ts';
import { seal, unseal } from './sealed.ts';
import type { Routes } from './server.ts';
import type { Sessions } from './sessions.ts';
import { A_MONTH } from './store.ts';
import { ToldEvents } from './told_events.ts';
import { type Became, Visit } from './visit.ts';
import { type World as Hosts, host_of, wire_to } from './workflow_host.ts';
import { workflow_request } from './workflow_request.ts';
import type { AppRuntime, Call, TellText } from './workflows/host.ts';

/** What a call got. Given again, it gets the same, and nothing runs a second time. */
interface Answer {
  /** Of the call: its id alone opens no session. */
  digest: string;
  outcome: WorkflowCallOutcome;
  updates: Record<string, number>;
  /** Who has signed in or out. */
  became?: Became;
}

/** What workflows give may be secret: only the call itself opens its outcome again. */
type KeptAnswer = Omit<Answer, 'outcome'> & { sealed?: string };

interface RunningCall extends Pick<Answer, 'digest'> {
  answer: Promise<Answer>;
  told: ToldEvents;
  visit: Visit;
}

export interface World extends Hosts {
  sessions: Sessions;
  /** Of the app as the phone runs it, told by its last change, which has the view. */
  runtime: (last_change?: string, view_id?: string, database?: string) => Promise<AppRuntime>;
}

const LONGEST_WAIT = 30_000;

/** The server's share of the workflows that a phone starts. */
export function workflow_routes(world: World): Routes {
  const { store } = world;
  const answers = store.kept<KeptAnswer>('call');
  const steps = store.kept('step');
  for (const kind of ['call', 'step', 'stop']) {
    store.kept(kind).drop_before(Date.now() - A_MONTH);
  }
  const waiting = new Set<() => void>();
  const wake_up = () => {
    for (const go_on of [...waiting]) go_on();
  };
  const running = new Map<string, RunningCall>();

  /** An earlier call may still be on its way, or not have come so far. */
  function is_open({ server_call_id, action_id }: OpenServerAction): boolean {
    if (answers.get(server_call_id)) return false;
    const run = running.get(server_call_id);
    // The phone hears only by the answer who it is now.
    return !run || !!run.visit.became || !run.told.steps.has(action_id);
  }

  async function wait_for(actions: OpenServerAction[]): Promise<void> {
    const end = Date.now() + LONGEST_WAIT;
    while (actions.some(is_open) && Date.now() < end) {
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

  /** Who waits for a call by which he signs in or out may still be named as he was before. */
  const is_signed_out = (
    user_id: string | undefined,
    open: OpenServerAction[],
    visit: Visit,
  ): boolean =>
    !!user_id &&
    user_id !== NO_USER &&
    user_id !== visit.user_id &&
    !open.some(({ server_call_id }) => answers.get(server_call_id)?.became);

  /** Runs the call, unless it has come before: then it gets the answer of that time. */
  async function answer(
    call: Call,
    visit: Visit,
    app: AppRuntime,
    tell?: TellText,
  ): Promise<Answer> {
    const id = call.server_call_id;
    const { timezone_string: _, page_url: __, languages: ___, ...own } = call;
    const text = JSON.stringify(own);
    const digest = createHash('sha256').update(text).digest('hex');
    const known = running.get(id) ?? answers.get(id);
    if (!known) {
      const told = new ToldEvents();
      told.follow(wake_up);
      if (tell) told.follow(tell);
      const run = { digest, told, visit, answer: run_call(call, text, digest, visit, app, told) };
      running.set(id, run);
      return run.answer.finally(() => running.delete(id));
    }
    if (known.digest !== digest)
      throw new Refusal(409, 'ClientError', `Call ${id} was another one`);
    if ('told' in known && tell) known.told.follow(tell);
    const given = 'told' in known ? await known.answer : open_answer(known, text);
    if (given.became) {
      visit.become_again(given.became);
      keep_answer(id, { ...given, became: visit.became ?? given.became }, text);
    }
    return given;
  }

  const keep_answer = (id: string, { outcome, ...answer }: Answer, text: string): void =>
    answers.put(id, { ...answer, sealed: seal(outcome, text) });

  async function run_call(
    call: Call,
    text: string,
    digest: string,
    visit: Visit,
    app: AppRuntime,
    { tell }: ToldEvents,
  ): Promise<Answer> {
    const name = `${call.server_call_id} ${digest}`;
    visit.became = undefined;
    const { host, updates } = host_of({ ...call, name, visit }, world);
    const has_begun = steps.under(`${name} `).length > 0;
    const outcome =
      visit.is_refused && !has_begun
        ? refused
        : JSON.parse(await app.run(JSON.stringify(call), wire_to(host), tell));
    const answer: Answer = { digest, outcome, updates, became: visit.became };
    store.together(() => {
      keep_answer(call.server_call_id, answer, text);
      for (const [key] of steps.under(`${name} `)) steps.drop(key);
    });
    wake_up();
    return answer;
  }

  return {
    'POST /workflow/start': async (request) => {
      const {
        calls,
        wait_for: open,
        user_id,
        should_stream,
        ...common
      } = await body_of(request, workflow_request);
      const visit = new Visit(request, world.sessions);
      const { app_last_change } = common;
      const app = await world.runtime(app_last_change, calls[0]?.page_id, visit.database);
      await wait_for(open);
      visit.is_refused = is_signed_out(user_id, open, visit);
      const reader = reader_of(request);
      const may_stream = should_stream && accepts_stream(request);
      const stream =
        may_stream && app.can_stream(calls.map(({ item_id }) => item_id))
          ? event_stream()
          : undefined;
      const tell = stream && tell_child(stream);

      async function finish(): Promise<Response> {
        const object_updates: Record<string, number> = {};
        const outcomes: Record<string, WorkflowCallOutcome> = {};
        for (const call of calls) {
          const started = { ...common, ...call, ...reader };
          const { outcome, updates } = await answer(started, visit, app, tell);
          Object.assign(object_updates, updates);
          outcomes[call.server_call_id] = outcome;
        }
        // Who has signed in or out holds the same phone.
        if (common.push_notification_token) {
          world.devices.note(common.push_notification_token, visit);
        }
        const data = { object_updates, ...outcomes };
        stream?.tell({ event: 'metadata', data: { type: 'res', data: visit.with_user(data) } });
        return visit.reply(data);
      }
      return stream ? stream.reply(finish()) : finish();
    },
  };
}

const open_answer = ({ sealed, ...answer }: KeptAnswer, text: string): Answer => ({
  // Stores that were made before outcomes were sealed hold them as they are.
  ...(answer as Answer),
  ...(sealed && { outcome: unseal(sealed, text) as WorkflowCallOutcome }),
});

const refused: WorkflowCallOutcome = {
  outcome: 'error',
  error: error_record(new Refusal(401, 'Unauthorized', 'Signed out', SIGN_IN_FIRST)),
};
