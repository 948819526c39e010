import { PromiseClass } from '@/u/shared/async/k_async';
import { AbortError } from '@/u/shared/errors';
import type { ExternalCall } from './ExternalCall';
import { same_user } from './same_user';

/**
 * A page has six connections to the app's server, and a call that its service leaves unanswered holds
 * one for minutes. Two stay free, so that lists load and changes are saved.
 */
const MOST = 4;
/** Nor does one silent service stop the others. */
const MOST_OF_ONE = 3;

interface Waiting {
  owner: string;
  begin(): void;
}

let waiting: Waiting[] = [];
/** Who owns the calls that are on their way. */
const open: string[] = [];

/** An API of the connector, whose calls are named "api.call", or else the whole service. */
const owner_of = ({ service, name }: ExternalCall): string =>
  name.includes('.') ? `${service.name}.${name.split('.')[0]}` : service.name;

/** Sends the call when it is its turn: at once, unless many are on their way. */
export function in_turn<T>(call: ExternalCall, send: () => PromiseClass<T>): PromiseClass<T> {
  const outcome = new PromiseClass<T>(undefined, `the turn of ${call.full_name}`);
  const owner = owner_of(call);
  const is_same_user = same_user();
  const begin = () => {
    open.push(owner);
    new PromiseClass<T>(() => {
      if (is_same_user()) return send();
      throw new AbortError('Aborted');
    }).callback((error, value) => {
      open.splice(open.indexOf(owner), 1);
      begin_next();
      outcome.make_cb()(error, value);
    });
  };
  waiting.push({ owner, begin });
  begin_next();
  return outcome;
}

/** In their order, but past those who have to leave a place to others. */
function begin_next(): void {
  const may_begin = ({ owner }: Waiting) =>
    open.length < MOST && open.filter((one) => one === owner).length < MOST_OF_ONE;
  const next = waiting.find(may_begin);
  if (!next) return;
  waiting = waiting.filter((one) => one !== next);
  next.begin();
  begin_next();
}
