import { SavingStatuses } from '@/constants/mobile_views';
import { setOverrideWarning, setSavingStatus } from '@/editor/editor_signals';
import { editor_globals, editor_lib } from '@/editor/host';
import type { AuthorValue } from '@/lang/contracts/values';
import { log } from '@/logger';
import { may_hold_secrets } from '@/shared/version_control/changelog_validation';
import { MakeKeyList, WaitFor } from '@/u/shared/async/k_async';
import { get_or_make } from '@/u/shared/get_or_make';
import { UUID } from '@/u/shared/ids';
import { edit_mode_only } from '@/u/shared/run_environment';
import { keep_requests, take_kept_requests } from './editor_json/kept_requests';
import { may_pass, try_again } from './editor_json/next_try';
import { get_count_or_throw } from './editor_uid_counter';

edit_mode_only();

/** One change of an app's definition. */
export interface Write {
  appname: string;
  app_version: string;
  /** Stored keys, from the root down. */
  path: readonly string[];
  /** Null removes what is there. */
  data: AuthorValue;
  /** Goes into the change's record as it is. */
  metadata?: Record<string, AuthorValue>;
}

export interface WriteReply {
  last_change?: number | string;
  last_change_date?: number;
  id_counter?: number;
}

type Done = (error: unknown, reply?: WriteReply) => void;
type Waiting = { write: Write; done: Done };

interface Request {
  /** The same for all attempts. */
  name: string;
  body: object;
  done: Done[];
}

const SEND_DELAY = 1000;
const ENOUGH_CHARACTERS = 300_000;
const SLOW_AFTER = 5000;
const TOO_SLOW_AFTER = 10_000;

/** While one of its keys is unturned, writes are gathered: they belong together and travel together. */
export const transaction_list = MakeKeyList();

let is_waiting: boolean | null = null;
export const get_write_is_waiting_on_transaction = (): boolean | null => is_waiting;

/** By app name: what the server knows of the ids that this page has handed out. */
const sent_counts = new Map<string, number>();

/** The writes of one version of an app leave in their order, one request after the other. */
class Queue {
  private to_send: Waiting[][] = [];
  /** What leaves next, or has left and is without an answer. */
  private requests: Request[] = [];
  private cur_transaction: Waiting[] = [];
  private is_sending = false;
  /** A request had to be repeated, and the author was told that his work is not saved. */
  private is_behind = false;

  add(write: Write, done: Done): void {
    this.cur_transaction.push({ write, done });
    if (this.cur_transaction.length > 1) return;
    is_waiting = true;
    WaitFor(transaction_list, () => {
      is_waiting = false;
      this.to_send.push(this.cur_transaction);
      this.cur_transaction = [];
      if (!this.is_sending) this.send_soon();
    });
  }

  private send_soon(): void {
    this.is_sending = true;
    setTimeout(() => this.send(), SEND_DELAY);
  }

  private send(): void {
    try {
      if (!this.requests.length) this.make_request();
    } catch (failure) {
      // The ids are being counted anew. Nothing may leave before that, and nothing is lost.
      log(failure);
      this.send_soon();
      return;
    }
    const request = this.requests[0] as Request;
    const answer: Done = (error, reply) => {
      this.requests.shift();
      for (const done of request.done) {
        try {
          done(error, reply);
        } catch (failure) {
          log(failure);
        }
      }
      if (this.requests.length) this.send();
      else if (this.to_send.length) this.send_soon();
      else this.rest();
    };
    const repeat = () => {
      this.is_behind = true;
      setSavingStatus(SavingStatuses.TIMEOUT);
    };
    post(request, answer, repeat);
  }

  private make_request(enough = ENOUGH_CHARACTERS): void {
    const taken = this.take(enough);
    const writes = taken.flat();
    try {
      const body = request_body(writes.map(({ write }) => write));
      this.requests.push({ name: UUID(), body, done: writes.map(({ done }) => done) });
    } catch (failure) {
      this.to_send.unshift(...taken);
      throw failure;
    }
  }

  /** What an earlier page has left is saved first. */
  resume(requests: Request[]): void {
    this.requests.unshift(...requests);
    if (!this.is_sending) this.send_soon();
  }

  is_saved(): boolean {
    return !(this.requests.length || this.to_send.length || this.cur_transaction.length);
  }

  /** All that is without an answer, as it travels. No transaction is half made, and secrets go alone. */
  unsaved(): readonly Request[] {
    const has_secret = this.to_send
      .flat()
      .some(({ write }) => may_hold_secrets(write.path.join('.')));
    try {
      while (this.to_send.length) this.make_request(has_secret ? 1 : ENOUGH_CHARACTERS);
    } catch (failure) {
      log(failure);
    }
    return this.requests;
  }

  private rest(): void {
    this.is_sending = false;
    if (!this.is_behind) return;
    this.is_behind = false;
    setOverrideWarning(null);
    setSavingStatus(SavingStatuses.SAVED);
  }

  /** Whole transactions, until there is enough for one request. */
  private take(enough: number): Waiting[][] {
    const taken: Waiting[][] = [];
    for (let size = 0; size < enough && this.to_send.length; ) {
      const transaction = this.to_send.shift() ?? [];
      taken.push(transaction);
      size += JSON.stringify(transaction.map(({ write }) => write)).length;
    }
    return taken;
  }
}

/**
 * What may pass is sent again until there is an answer, and all later writes wait behind it. Its name stays
 * the same: the server may have made the changes, and only the reply was lost.
 */
function post(request: Request, done: Done, on_repeat: () => void, failures = 0): void {
  const end_warning = warn_when_slow();
  const answer: Done = (error, reply) => {
    end_warning();
    if (error && may_pass(error)) {
      log(error);
      on_repeat();
      try_again(failures + 1, () => post(request, done, on_repeat, failures + 1));
      return;
    }
    done(error ?? undefined, reply);
  };
  const { name, body } = request;
  editor_lib().location.post<WriteReply>('server://appeditor/write', body, answer, {
    fiber_id: name,
  });
}

function request_body(writes: readonly Write[]) {
  const { appname = '', app_version } = writes[0] ?? {};
  const count = get_count_or_throw(appname);
  const session_id = editor_lib().get_session_id();
  const changes: object[] = writes.map(({ data, path, metadata }) => ({
    body: data,
    path_array: path,
    ...metadata,
    session_id,
  }));
  if (count !== sent_counts.get(appname)) changes.push({ type: 'id_counter', value: count });
  sent_counts.set(appname, count);
  return { v: 1, appname, app_version, changes };
}

const queues = new Map<string, Queue>();

const name_of = (appname: string, app_version: string) => `${appname}_${app_version}`;
const queue_of = (name: string) => get_or_make(queues, name, () => new Queue());

/** Queues one change. `done` is told how the request went that carried it. */
export function write(change: Write, done: Done): void {
  queue_of(name_of(change.appname, change.app_version)).add(change, done);
}

/** Saves what the author had not saved when he loaded the page anew. `begin` is called for each request. */
export function resume_writes(appname: string, app_version: string, begin: () => Done): void {
  const name = name_of(appname, app_version);
  const requests = take_kept_requests(name).map((kept) => ({ ...kept, done: [begin()] }));
  if (requests.length) queue_of(name).resume(requests);
}

const { addEventListener: listen } = globalThis.window ?? {};
listen?.('beforeunload', (event) => {
  // The page may be closed for good.
  if ([...queues.values()].some((queue) => !queue.is_saved())) event.preventDefault();
});
listen?.('pagehide', () => {
  for (const [name, queue] of queues) keep_requests(name, queue.unsaved());
});

/** The author hears of a request that takes long. Gives the way to end that. */
function warn_when_slow(): () => void {
  let timer = setTimeout(() => {
    setOverrideWarning(true);
    timer = setTimeout(() => {
      setSavingStatus(SavingStatuses.TIMEOUT);
      editor_globals().MessagePanel(
        'Issues Saving Your App',
        'Your application cannot be saved because of a weak connection, you should refresh your browser before editing your application to avoid losing work.',
      );
    }, TOO_SLOW_AFTER);
  }, SLOW_AFTER);
  return () => clearTimeout(timer);
}
