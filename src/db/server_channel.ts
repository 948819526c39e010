import { ALL_MAX } from '@/constants/db';
import { SECOND_MS } from '@/constants/time';
import type { AuthorValue } from '@/lang/contracts/values';
import { create_with_original_eval_node } from '@/lang/evaluation/eval_node_state';
import { or_throw } from '@/lib';
import { info, log } from '@/logger';
import { endSpan, startSpan } from '@/monitoring/performance';
import { SPANS } from '@/monitoring/performance_names';
import { ensure_kestro_error, UnexpectedError } from '@/u/shared/errors';
import { encode_data } from './encode_data';

/** Called exactly once, later than the request is made. */
export type ReplyCallback = (error: unknown, reply?: AuthorValue) => void;

interface Request {
  data: AuthorValue;
  cb: ReplyCallback;
}
type Post = (command: string, data: object, cb: ReplyCallback) => void;

/** The things that one request asks for, at most. */
export const GET_BATCH_SIZE = 200;
/** Searches for so many things travel alone. */
const LONG_SEARCH = 40;
const BATCH_MS = 10;
const LONGEST_SILENCE_MS = 15 * SECOND_MS;

/** Names the data that a request is about. */
interface Database {
  appname: string;
  app_version: string;
  temp_db?: string;
}

/** The one way to the app's data on its server. Small requests wait for others, to travel together. */
export class ServerChannel {
  /** Requests for things, searches and aggregates, sent or not. */
  queued_fetches = 0;
  private short_searches = 0;
  private is_prefetching = false;
  readonly prefetched = { mget: 0, msearch: 0, maggregate: 0 };

  private readonly database: Database;
  private readonly gets: GetQueue;
  private readonly searches: Batch;
  private readonly aggregates: Batch;

  constructor(database: Database) {
    this.database = database;
    const post: Post = (command, data, cb) => this.post(command, data, cb);
    this.gets = new GetQueue(post);
    this.searches = new Batch('msearch', 'searches', post, (waiting) => {
      const wanted = waiting.reduce((sum, { data }) => sum + data.n, 0);
      return waiting.length > 30 || wanted > 200;
    });
    this.aggregates = new Batch('maggregate', 'aggregates', post, ({ length }) => length > 20);
  }

  request(command: string, data: AuthorValue, cb: ReplyCallback): void {
    const with_eval_node = create_with_original_eval_node();
    const request: Request = {
      data,
      // Others wait for the same reply: what one of them does with it is no concern of theirs.
      cb(error, reply) {
        try {
          with_eval_node(() => cb(error, reply));
        } catch (thrown) {
          log(thrown);
        }
      },
    };
    if (['get', 'search', 'aggregate'].includes(command)) this.queued_fetches++;
    if (command === 'get' && !data.clear_cache) this.gets.add(request);
    else if (command === 'search' && data.n < LONG_SEARCH) {
      this.count_short_search(data);
      this.searches.add(request);
    } else if (command === 'aggregate') this.aggregates.add(request);
    else {
      if (command === 'search' && data.n > 100_000 && data.n < ALL_MAX / 10) {
        const message = 'Search request total exceeds 100000 in a single call';
        info(message, { search_count: data.n, data });
      }
      this.post(command, data, request.cb);
    }
  }

  /** Sends what waits. */
  prefetch_queued_fetches(): void {
    this.is_prefetching = true;
    for (const queue of [this.gets, this.searches, this.aggregates]) queue.send_now();
    this.is_prefetching = false;
  }

  private count_short_search(data: object): void {
    const search_count = ++this.short_searches;
    if (search_count !== 1000 && search_count !== 10_000) return;
    info('Search request threshold for single browser session reached', { search_count, data });
  }

  private post(cmd: string, wanted: object, cb: ReplyCallback): void {
    const data = { ...this.database, ...wanted };
    const span = startSpan(`${SPANS.data_retrieval.name} - ${cmd}`, 'Network');
    if (this.is_prefetching && cmd in this.prefetched) {
      this.prefetched[cmd as keyof typeof this.prefetched]++;
    }
    let encoded: object | undefined;
    const settle: ReplyCallback = (err, reply) => {
      if ((err as Error | null)?.message === 'bad request from client') {
        info('report invalid params', { data, encoded, cmd, err });
      }
      endSpan(span);
      cb(err, reply);
    };
    try {
      const { appname, location } = or_throw();
      encoded = encode_data(data, appname());
      location.post(`server://elasticsearch/${cmd}`, encoded, settle, {
        longest_silence: LONGEST_SILENCE_MS,
      });
    } catch (error) {
      setTimeout(() => settle(ensure_kestro_error(error)));
    }
  }
}

interface Batched {
  command: string;
  batch: Request[];
  params: object;
  res: AuthorValue;
  /** One for each request, in their order. */
  replies: AuthorValue;
}

/** Gives each request of a batch its own reply, or its own error. */
function hand_out(error: unknown, batched: Batched, ask_again?: (request: Request) => void): void {
  const { command, batch, params, res, replies } = batched;
  const fits = Array.isArray(replies) && replies.length === batch.length;
  for (const [index, request] of batch.entries()) {
    const reply = fits ? replies[index] : undefined;
    if (error) request.cb(error);
    else if (reply === null && ask_again) ask_again(request);
    else if (typeof reply === 'object' && reply) request.cb(null, reply);
    else request.cb(new UnexpectedError(`bad response from ${command}`, { params, res }));
  }
}

/** Requests for single things. One batch is on its way at a time; the others wait for its reply. */
class GetQueue {
  private waiting: Request[] = [];
  private timer?: ReturnType<typeof setTimeout>;
  private is_on_its_way = false;
  private readonly post: Post;

  constructor(post: Post) {
    this.post = post;
  }

  add(request: Request): void {
    this.waiting.push(request);
    this.schedule();
  }

  send_now(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    const batch = this.waiting.splice(0, GET_BATCH_SIZE);
    if (!batch.length) return;
    this.is_on_its_way = true;
    const params = { ids: batch.map(({ data }) => data.id) };
    this.post('mget', params, (error, res) => {
      const again: Request[] = [];
      const batched = { command: 'mget', batch, params, res, replies: res?.docs };
      hand_out(error, batched, (request) => again.push(request));
      // What the server could not say yet is asked first.
      this.waiting.unshift(...again);
      this.is_on_its_way = false;
      this.schedule();
    });
  }

  private schedule(): void {
    if (this.is_on_its_way || !this.waiting.length) return;
    this.timer ??= setTimeout(() => this.send_now());
  }
}

/** Requests of one short moment, sent as one. */
class Batch {
  private waiting: Request[] = [];
  private timer?: ReturnType<typeof setTimeout>;
  private readonly command: string;
  /** Of the body, for the list of requests. */
  private readonly field: string;
  private readonly post: Post;
  private readonly is_full: (waiting: Request[]) => boolean;

  constructor(command: string, field: string, post: Post, is_full: Batch['is_full']) {
    this.command = command;
    this.field = field;
    this.post = post;
    this.is_full = is_full;
  }

  add(request: Request): void {
    this.waiting.push(request);
    if (!this.timer) this.timer = setTimeout(() => this.send_now(), BATCH_MS);
    else if (this.is_full(this.waiting)) this.send_now();
  }

  send_now(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    const batch = this.waiting;
    this.waiting = [];
    if (!batch.length) return;
    const params = { [this.field]: batch.map(({ data }) => data) };
    const { command } = this;
    this.post(command, params, (error, res) =>
      hand_out(error, { command, batch, params, res, replies: res?.responses }),
    );
  }
}
