import { hash } from 'node:crypto';
import { EventEmitter, once } from 'node:events';
import type {
  OpenServerAction,
  WorkflowCallOutcome,
} from '../../../src/lang/contracts/workflow_start.ts';
import type { Kept } from '../data/kept_records.ts';
import { A_MONTH } from '../data/store.ts';
import { hourly } from '../hourly.ts';
import { error_record, Refusal, SIGN_IN_FIRST } from '../refusal.ts';
import type { AppRuntime, Call, TellText } from '../runtime/host.ts';
import { Turns } from '../turns.ts';
import type { Became, Visit } from '../visit.ts';
import { seal, unseal } from './sealed.ts';
import { ToldEvents } from './told_events.ts';
import { host_of, type World, wire_to } from './workflow_host.ts';

/** What a call got. Given again, it gets the same, and nothing runs a second time. */
interface Answer {
  /** Of the call: its id alone opens no session. */
  digest: string;
  outcome: WorkflowCallOutcome;
  updates: Record<string, number>;
  /** Who has signed in or out. */
  became?: Became;
  has_signed?: boolean;
}

/** What workflows give may be secret: only the call itself opens its outcome again. */
type KeptAnswer = Omit<Answer, 'outcome'> & { sealed: string };

interface RunningCall extends Pick<Answer, 'digest'> {
  answer: Promise<Answer>;
  told: ToldEvents;
  visit: Visit;
}

const LONGEST_WAIT = 30_000;

/** Told when a step of the call is done, or all of it. A phone may call it "error", which emitters throw. */
const news_of = (server_call_id: string) => `news of ${server_call_id}`;

/** The calls for the server's share of workflows: those that run, and what the last ones got. */
export class WorkflowCalls {
  private readonly world: World;
  private readonly answers: Kept<KeptAnswer>;
  private readonly steps: Kept<unknown>;
  private readonly running = new Map<string, RunningCall>();
  private readonly news = new EventEmitter().setMaxListeners(0);
  private readonly forget_old: () => void;

  constructor(world: World) {
    const { store } = world;
    this.world = world;
    this.answers = store.kept<KeptAnswer>('call');
    this.steps = store.kept('step');
    this.forget_old = hourly(() => {
      for (const kind of ['call', 'step', 'stop']) {
        store.kept(kind).drop_before(Date.now() - A_MONTH);
      }
    });
  }

  /** Whether it has come before. */
  knows(server_call_id: string): boolean {
    return this.running.has(server_call_id) || !!this.answers.get(server_call_id);
  }

  /** An earlier call may still be on its way, or not have come so far. */
  private is_open({ server_call_id, action_id }: OpenServerAction): boolean {
    if (this.answers.get(server_call_id)) return false;
    const run = this.running.get(server_call_id);
    // The phone hears only by the answer who it is now.
    return !run || !!run.visit.became || !run.told.steps.has(action_id);
  }

  /** Waits for one after the other, and is woken by the news of that call alone: a phone may name thousands. */
  async wait_for(actions: OpenServerAction[]): Promise<void> {
    const end = AbortSignal.timeout(LONGEST_WAIT);
    const turns = new Turns();
    for (const action of actions) {
      if (turns.are_over()) await turns.next();
      while (!end.aborted && this.is_open(action)) {
        await once(this.news, news_of(action.server_call_id), { signal: end }).catch(() => {});
      }
    }
  }

  /** Runs the call, unless it has come before: then it gets the answer of that time. */
  async answer(call: Call, visit: Visit, app: AppRuntime, tell?: TellText): Promise<Answer> {
    const id = call.server_call_id;
    const { timezone_string: _, page_url: __, languages: ___, ...own } = call;
    const text = JSON.stringify(own);
    const digest = hash('sha256', text);
    const known = this.running.get(id) ?? this.answers.get(id);
    if (!known) {
      const told = new ToldEvents();
      told.follow(() => void this.news.emit(news_of(id)));
      if (tell) told.follow(tell);
      const run = {
        digest,
        told,
        visit,
        answer: this.run_call(call, text, digest, visit, app, told),
      };
      this.running.set(id, run);
      return run.answer.finally(() => this.running.delete(id));
    }
    if (known.digest !== digest)
      throw new Refusal(409, 'ClientError', `Call ${id} was another one`);
    if ('told' in known && tell) known.told.follow(tell);
    const given = 'told' in known ? await known.answer : open_answer(known, text);
    visit.has_signed ||= !!given.has_signed;
    if (given.became) visit.become_again(given.became);
    return given;
  }

  private async run_call(
    call: Call,
    text: string,
    digest: string,
    visit: Visit,
    app: AppRuntime,
    { tell }: ToldEvents,
  ): Promise<Answer> {
    const name = `${call.server_call_id} ${digest}`;
    visit.became = undefined;
    this.forget_old();
    const { host, updates, whole } = host_of({ ...call, name, visit }, this.world);
    const has_begun = this.steps.under(`${name} `).length > 0;
    const outcome =
      visit.is_refused && !has_begun
        ? refused
        : JSON.parse(
            whole(
              await app.run(this.world.store.with_files(JSON.stringify(call)), wire_to(host), tell),
            ),
          );
    const { became, has_signed } = visit;
    const own = { digest, updates, became, has_signed };
    this.world.store.together(() => {
      this.answers.put(call.server_call_id, { ...own, sealed: seal(outcome, text) });
      for (const [key] of this.steps.under(`${name} `)) this.steps.drop(key);
    });
    this.news.emit(news_of(call.server_call_id));
    return { ...own, outcome };
  }
}

const open_answer = ({ sealed, ...answer }: KeptAnswer, text: string): Answer => ({
  ...answer,
  outcome: unseal(sealed, text) as WorkflowCallOutcome,
});

const refused: WorkflowCallOutcome = {
  outcome: 'error',
  error: error_record(new Refusal(401, 'Unauthorized', 'Signed out', SIGN_IN_FIRST)),
};
