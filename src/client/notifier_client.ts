import { or_throw, wait_for_lib } from '@/lib';
import { log } from '@/logger';
import { on_visibility_change } from '@/platform/visibility';
import { get_or_make } from '@/u/shared/get_or_make';

/** The name of a topic, then the parts that say what it is about. */
export type Topic = string[];

export interface Notice {
  /** What the client holds can't be trusted any more. */
  stale?: boolean;
  /** Milliseconds since the epoch, by the server's clock. */
  version?: number;
  /** There may be older ones of which the client has not heard. */
  has_gap?: boolean;
  message?: string;
  topic: string;
}

interface Watcher {
  /** The version that the client holds now; 0 when none. */
  version: () => number;
  callback: (notice: Notice) => void;
}
interface Subscription {
  topic: Topic;
  watchers: Watcher[];
  /** When the server was last told of it, by the clock here. */
  sent_at?: number;
}

const FIRST_PAUSE = 1000;
const LONGEST_PAUSE = 30_000;
/** The server takes no longer messages. */
const TOPICS_AT_ONCE = 1000;
/** Some phones report their network every few seconds. */
const TRUSTED_FOR = 10_000;
/** A connection that ends without a word looks like one without news. */
const LONGEST_SILENCE = 120_000;
/** By so much the clocks may differ, with the way to the server. */
const UNSURE = 5000;

const name_of = (topic: Topic) => topic.join('/');

/** By the name of the topic. */
const subscriptions = new Map<string, Subscription>();
/** Those of one turn travel together. */
let unsent = new Set<Subscription>();

let socket: WebSocket | undefined;
let pause = FIRST_PAUSE;
let next_attempt: ReturnType<typeof setTimeout> | undefined;
let waits_for_network = false;
let follows_device = false;
let opened_at = 0;
let renewal: ReturnType<typeof setTimeout> | undefined;
let silence: ReturnType<typeof setTimeout> | undefined;

let time_offset: number | undefined;
let waiting_for_time: Array<(offset: number) => void> = [];

/** Subscribes until the function that it gives is called. */
export function watch(
  topic: Topic,
  version: Watcher['version'],
  callback: Watcher['callback'],
): () => void {
  const make = (): Subscription => ({ topic, watchers: [] });
  const subscription = get_or_make(subscriptions, name_of(topic), make);
  const watcher = { version, callback };
  subscription.watchers.push(watcher);
  if (!unsent.size) setTimeout(() => send(unsent));
  unsent.add(subscription);
  wait_for_lib(connect);
  return () => unwatch(subscription, watcher);
}

/** The server takes no topic back, and tells one connection of so many only: a new one begins without. */
const MOST_UNWANTED = 2000;
let unwanted = 0;

function unwatch(subscription: Subscription, watcher: Watcher): void {
  subscription.watchers = subscription.watchers.filter((one) => one !== watcher);
  const name = name_of(subscription.topic);
  if (subscription.watchers.length || subscriptions.get(name) !== subscription) return;
  subscriptions.delete(name);
  unsent.delete(subscription);
  unwanted++;
  if (unwanted > MOST_UNWANTED) renew();
}

/** Calls back once with the milliseconds by which the server's clock is ahead of this one. */
export function get_server_time_offset(callback: (offset: number) => void): void {
  if (time_offset !== undefined) {
    callback(time_offset);
    return;
  }
  waiting_for_time.push(callback);
  wait_for_lib(connect);
}

/** One connection serves all. It is kept up: after a break it is tried again, less and less often. */
function connect(): void {
  const { location } = or_throw();
  if (socket || next_attempt !== undefined || !location?.base_url) return;
  const opened = new WebSocket(`${location.get_server_base().replace(/^http/, 'ws')}notifier`);
  socket = opened;
  opened_at = Date.now();
  unwanted = 0;
  measure_silence();
  follow_device();
  opened.onopen = () => {
    pause = FIRST_PAUSE;
    // Nothing else tells an idle app that its server is back.
    location.set_server_reachable(true);
    send(subscriptions.values());
  };
  opened.onmessage = ({ data }) => {
    measure_silence();
    receive(JSON.parse(data));
  };
  opened.onclose = () => {
    clearTimeout(silence);
    socket = undefined;
    next_attempt = setTimeout(retry, pause);
    pause = Math.min(pause * 2, LONGEST_PAUSE);
    if (waits_for_network || location.is_online()) return;
    waits_for_network = true;
    location.once_online(() => {
      waits_for_network = false;
      retry();
    });
  };
}

function measure_silence(): void {
  clearTimeout(silence);
  silence = setTimeout(renew, LONGEST_SILENCE);
}

function retry(): void {
  clearTimeout(next_attempt);
  next_attempt = undefined;
  connect();
}

/**
 * The connection of a phone may end without a word: while the app was in the background, or when the
 * phone has changed its network. Everything is subscribed anew then, and what was missed is told. Where
 * nobody touches the app, silence alone tells of it.
 */
function follow_device(): void {
  if (follows_device) return;
  follows_device = true;
  const renew_soon = () => {
    if (renewal) return;
    const trusted_for = opened_at + TRUSTED_FOR - Date.now();
    // The device's clock may have been set back since.
    renewal = setTimeout(renew, Math.max(0, Math.min(TRUSTED_FOR, trusted_for)));
  };
  addEventListener('online', renew_soon);
  on_visibility_change((is_visible) => {
    if (is_visible) renew_soon();
  });
}

function renew(): void {
  renewal = undefined;
  if (socket) {
    socket.onopen = socket.onmessage = socket.onclose = null;
    socket.close();
    socket = undefined;
  }
  pause = FIRST_PAUSE;
  retry();
}

/** What can't be sent now is sent when the connection stands. */
function send(wanted: Iterable<Subscription>): void {
  const versions = Array.from(wanted, (subscription) => {
    subscription.sent_at = Date.now();
    const { topic, watchers } = subscription;
    return [topic, Math.min(...watchers.map(({ version }) => version()))];
  });
  unsent = new Set();
  while (socket?.readyState === WebSocket.OPEN && versions.length) {
    socket.send(JSON.stringify(versions.splice(0, TOPICS_AT_ONCE)));
  }
}

type Message = { time: number } | (Omit<Notice, 'topic'> & { topic: Topic });

function receive(message: Message): void {
  if ('time' in message) {
    const offset = message.time - Date.now();
    time_offset = offset;
    // Somebody may set the device's clock while the app runs.
    globalThis.server_time_offset = offset;
    const waiting = waiting_for_time;
    waiting_for_time = [];
    for (const callback of waiting) callback(offset);
    return;
  }
  const topic = name_of(message.topic);
  const { watchers = [], sent_at = 0 } = subscriptions.get(topic) ?? {};
  // Who subscribes hears of the last change alone.
  const has_gap = (message.version ?? 0) - (time_offset ?? 0) < sent_at + UNSURE;
  for (const { callback } of watchers) {
    try {
      callback({ ...message, topic, has_gap });
    } catch (error) {
      log(error);
    }
  }
}
