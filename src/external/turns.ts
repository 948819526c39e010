import { PromiseClass } from '@/u/shared/async/k_async';
import { AbortError } from '@/u/shared/errors';
import type { ExternalCall } from './ExternalCall';
import { same_user } from './same_user';

/**
 * A page has six connections to the app's server, and a call that its service leaves unanswered holds
 * one for minutes. Two stay free, so that lists load and changes are saved.
 */
const PLACES = 4;
/** Milliseconds after which a call takes the place of one that is silent. */
const PATIENCE = 1000;

interface Turn {
  owner: string;
  /** Only reads: it may be taken back, and made again. */
  can_wait: boolean;
  begin(taken_back: AbortSignal): void;
  way_back?: AbortController;
  begun?: number;
}

let waiting: Turn[] = [];
let open: Turn[] = [];

/** Sends the call when it is its turn: at once, unless many are on their way. */
export function in_turn<T>(
  call: ExternalCall,
  send: (taken_back: AbortSignal) => PromiseClass<T>,
): PromiseClass<T> {
  const outcome = new PromiseClass<T>(undefined, `the turn of ${call.full_name}`);
  const is_same_user = same_user();
  const turn: Turn = {
    owner: owner_of(call),
    can_wait: call.call_raw_data?.method === 'get' && !call.is_stream,
    begin(taken_back) {
      new PromiseClass<T>(() => {
        if (is_same_user()) return send(taken_back);
        throw new AbortError('Aborted');
      }).callback((error, value) => {
        if (taken_back.aborted) return;
        open = open.filter((one) => one !== turn);
        begin_next();
        outcome.make_cb()(error, value);
      });
    },
  };
  waiting.push(turn);
  begin_next();
  make_room_later(turn);
  return outcome;
}

/** An API of the connector, whose calls are named "api.call", or else the whole service. */
const owner_of = ({ service, name }: ExternalCall): string =>
  name.includes('.') ? `${service.name}.${name.split('.')[0]}` : service.name;

const places_of = (owner: string): number => open.filter((turn) => turn.owner === owner).length;
const is_silent = ({ begun = 0 }: Turn): boolean => Date.now() - begun >= PATIENCE;
const keeps_waiting = (owner: string): boolean =>
  open.some((turn) => turn.owner === owner && is_silent(turn));

/** One service takes the last place only by what can be taken back. */
const may_begin = ({ owner, can_wait }: Turn): boolean =>
  open.length < PLACES && (can_wait || places_of(owner) < PLACES - 1);

/** In their order, but first those whose service answers, and has the fewest places. */
function next_turn(): Turn | undefined {
  const rank = ({ owner }: Turn) => places_of(owner) + (keeps_waiting(owner) ? PLACES : 0);
  return waiting.filter(may_begin).sort((a, b) => rank(a) - rank(b))[0];
}
function begin_next(): void {
  for (let next = next_turn(); next; next = next_turn()) begin(next);
}
function begin(turn: Turn): void {
  waiting = waiting.filter((one) => one !== turn);
  open.push(turn);
  turn.begun = Date.now();
  turn.way_back = new AbortController();
  turn.begin(turn.way_back.signal);
}

function make_room_later(turn: Turn): void {
  if (waiting.includes(turn)) setTimeout(() => make_room(turn), PATIENCE);
}
/** A silent service gives up to others all its places but one, and to another silent one until both have as many. */
function make_room(turn: Turn): void {
  const kept = keeps_waiting(turn.owner) ? places_of(turn.owner) + 1 : 1;
  const silent = open.findLast(
    (one) =>
      one.can_wait && one.owner !== turn.owner && places_of(one.owner) > kept && is_silent(one),
  );
  if (silent && waiting.includes(turn)) {
    open = open.filter((one) => one !== silent);
    waiting.unshift(silent);
    silent.way_back?.abort();
    begin(turn);
    make_room_later(silent);
  }
  make_room_later(turn);
}
