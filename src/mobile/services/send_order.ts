import { SECOND_MS } from '@/constants/time';

/**
 * For whom a request waits beside changes of user: for edits, since it may use what they write; for all before
 * it, since one of them may make what it changes, or name who it is; or for newer ones, too, for a while.
 */
export type WaitsFor = 'edits' | 'replies' | 'all';

/** A request that changes data, as the others see it. */
export interface Ordered {
  /** It writes what a user has given, and is answered soon. */
  readonly is_edit: boolean;
  readonly waits_for?: WaitsFor;
  /** Of one that waits for replies: whether it still needs them. */
  needs_replies(): boolean;
  /** Somebody signs in or out. */
  readonly changes_user: boolean;
  /** Of those: somebody signs in. */
  readonly signs_in: boolean;
  /** Its reply comes word by word, and may take long. */
  readonly streams: boolean;
  /** The server fails in it, and answers the others: nobody waits for it. */
  readonly is_hopeless: boolean;
  /** An earlier run of the app has left it: it leaves when those before it are answered. */
  readonly comes_again: boolean;
  /** Sends an attempt. The last one, if it is still on its way, is broken off: the server knows it. */
  send(): void;
}

/** Where a request stands among the others. */
export interface Place {
  readonly request: Ordered;
  /** Whether it rests before its next attempt, would leave, or is on its way. */
  state: 'resting' | 'ready' | 'sent';
  /** Milliseconds for which it has been on its way, with a connection. */
  on_its_way: number;
  /** Milliseconds with a connection for which newer ones may still pass it, once no older one holds it. */
  lets_pass: number;
  /** It has passed a sign-out. */
  has_passed: boolean;
  /** It leaves when those before it are answered, or must have arrived. */
  is_in_line: boolean;
  /** The first word of its reply is here. */
  is_heard: boolean;
}

/** Milliseconds after which a request has reached the server, unless the connection has died without a word. */
const TIME_TO_ARRIVE = 3 * SECOND_MS;
/** The same, however often the connection has died. */
const SURE_TO_HAVE_ARRIVED = 35 * SECOND_MS;
/** Milliseconds that a sign-out waits for newer ones: there may always be one. */
const TIME_TO_PASS = 10 * SECOND_MS;
const TICK = SECOND_MS;

/** Until a sign-out leaves, its user goes on as the one he is. Behind a sign-in he is whoever signs in. */
const signs_out = ({ waits_for, signs_in }: Ordered): boolean => waits_for === 'all' && !signs_in;

/** Whether the later one may not leave yet. */
function holds({ request: earlier, on_its_way, is_heard }: Place, later: Place): boolean {
  const { changes_user, waits_for } = later.request;
  if (earlier.is_hopeless) return false;
  // What was made before a change of user is his who was there before, and what comes behind it is not.
  if (earlier.changes_user) return true;
  if (later.is_in_line && on_its_way < TIME_TO_ARRIVE) return true;
  if (earlier.is_edit) return !!waits_for;
  if (earlier.streams) return changes_user && !is_heard && on_its_way < SURE_TO_HAVE_ARRIVED;
  if (waits_for === 'all') return on_its_way < SURE_TO_HAVE_ARRIVED;
  return waits_for === 'replies' && (later.request.needs_replies() || on_its_way < TIME_TO_ARRIVE);
}

/**
 * The requests that change data, in the order in which they leave. Whoever is held by nobody before him does: in
 * calm times most leave at once. When an attempt has failed, it and all behind it stand in line, so that no newer
 * edit overtakes an older one, and wins.
 */
export class SendOrder {
  private readonly places: Place[] = [];
  private readonly is_online: () => boolean;
  private clock?: ReturnType<typeof setTimeout>;

  constructor(is_online: () => boolean) {
    this.is_online = is_online;
  }

  join(request: Ordered): Place {
    let at = this.places.length;
    if (!request.changes_user) while (this.places[at - 1]?.lets_pass) at--;
    const place: Place = {
      request,
      state: 'resting',
      on_its_way: 0,
      lets_pass: signs_out(request) ? TIME_TO_PASS : 0,
      has_passed: at < this.places.length,
      is_in_line: request.comes_again || !!this.places[at - 1]?.is_in_line,
      is_heard: false,
    };
    this.places.splice(at, 0, place);
    this.clock ??= setTimeout(this.tick, TICK);
    return place;
  }

  /** It would leave: now, or when nobody holds it any more. */
  ask(place: Place): void {
    place.state = 'ready';
    this.send_free();
  }

  /** An attempt has failed, and another follows. */
  rest(place: Place): void {
    const { request } = place;
    const at = this.places.indexOf(place);
    place.state = 'resting';
    place.on_its_way = 0;
    for (const one of this.places.slice(at)) one.is_in_line = true;
    if (signs_out(request)) {
      this.places.splice(at, 1);
      const next = this.places.findIndex((one, index) => index >= at && one.request.changes_user);
      this.places.splice(next < 0 ? this.places.length : next, 0, place);
      place.lets_pass = TIME_TO_PASS;
    }
    this.send_free();
  }

  /**
   * Also again, when nothing was heard of it for long. What was made before a change of user arrives before it: the
   * connection may have died without a word, so all that is on its way is sent anew first.
   */
  send(place: Place): void {
    const at = this.places.indexOf(place);
    place.state = 'sent';
    place.lets_pass = 0;
    for (const one of this.places.slice(place.request.changes_user ? 0 : at, at + 1)) {
      if (one.state === 'sent') one.request.send();
    }
  }

  /** It is answered, or given up. */
  end(place: Place): void {
    this.places.splice(this.places.indexOf(place), 1);
    this.send_free();
    if (this.places.length) return;
    clearTimeout(this.clock);
    this.clock = undefined;
  }

  /** Whoever is held by nobody before him leaves. */
  private send_free(): void {
    for (const place of [...this.places]) {
      if (place.state !== 'ready') continue;
      const first = this.places.find((one) => one === place || holds(one, place));
      if (first === place) this.send(place);
    }
  }

  private waits_for_older(place: Place): boolean {
    const before = this.places.slice(0, this.places.indexOf(place));
    return before.some((one) => !one.has_passed && holds(one, place));
  }

  private readonly tick = (): void => {
    this.clock = setTimeout(this.tick, TICK);
    if (!this.is_online()) return;
    for (const place of this.places) {
      if (place.state === 'sent') place.on_its_way += TICK;
      else if (place.lets_pass && !this.waits_for_older(place)) place.lets_pass -= TICK;
    }
    this.send_free();
  };
}
