/*
 * Plays made-up sequences of requests against a real SendOrder under fake timers and checks when
 * each leaves, arrives and is answered. `play` makes the moves one by one, `send` stands in for
 * request, network and server, and `fault_of` judges the recorded times. The large test runs
 * generated games through all three; the smaller ones use `played` to check single delays and
 * orders by their numbers. Within a game the requests share one order and one connection.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { make_dice } from '../../../test/dice';
import { type Ordered, SendOrder } from './send_order';

/*
 * Somebody does a few things, one after another, and each meets something on its way: every single thing, every two
 * of them, and some longer rows. GAMES=100000 plays more of those, SEED=17 others.
 */

const CALM = {
  is_edit: false,
  changes_user: false,
  signs_in: false,
  streams: false,
  is_hopeless: false,
  comes_again: false,
  // As replies are still needed here, a role that waits for them waits for the answer itself and
  // not just for the three seconds after which a step counts as arrived.
  needs_replies: () => true,
};
const ROLES: Record<string, Omit<Ordered, 'send'>> = {
  step: { ...CALM, waits_for: 'edits' },
  stream: { ...CALM, waits_for: 'edits', streams: true },
  edit: { ...CALM, is_edit: true },
  edit_of_new: { ...CALM, is_edit: true, waits_for: 'replies' },
  sign_up: { ...CALM, changes_user: true, signs_in: true, waits_for: 'replies' },
  sign_in: { ...CALM, changes_user: true, signs_in: true, waits_for: 'all' },
  sign_out: { ...CALM, changes_user: true, waits_for: 'all' },
};

const ROAD = 100;
const PAUSE = 500;
/**
 * It must stay above the 7000 of `times_out`, or the silence would start a new attempt before the
 * failure is heard.
 */
const LONGEST_SILENCE = 8000;

interface Fate {
  /** Milliseconds that the server needs. */
  work?: number;
  /** So many attempts fail, each after a while. */
  failures?: number;
  after?: number;
  /** From then on the connection is dead for so long, without a word. */
  tunnel?: number;
}
const FATES: Record<string, Fate> = {
  well: {},
  slow: { work: 60_000 },
  fails: { failures: 3 },
  times_out: { failures: 6, after: 7000 },
  tunnel: { tunnel: 42_000 },
};

/**
 * For `fails` that is 3 * (100 + 500) = 1800, and for `times_out` 6 * (7000 + 500) = 45000.
 */
const time_alone = ({ fate }: Move): number => {
  const { work = 0, failures = 0, after = ROAD, tunnel = 0 } = FATES[fate] as Fate;
  return work + failures * (after + PAUSE) + tunnel;
};

interface Move {
  role: string;
  fate: string;
  /** Milliseconds after the one before. */
  pause: number;
}

/** When it was made, and what became of it. */
interface Sent extends Move {
  made: number;
  left: number;
  arrived: number;
  answered: number;
  attempts: number;
}

function send(order: SendOrder, move: Move, is_dead: () => boolean): Sent {
  const { work = 0, failures = 0, after: delay = ROAD } = FATES[move.fate] as Fate;
  const never = { left: Infinity, arrived: Infinity, answered: Infinity };
  const sent: Sent = { ...move, ...never, made: Date.now(), attempts: 0 };

  const place = order.join({
    ...(ROLES[move.role] as Omit<Ordered, 'send'>),
    send() {
      // Each attempt keeps its own number, so timers of an older one find that the count has moved
      // on and do nothing.
      const attempt = ++sent.attempts;
      /** Nobody hears of an attempt in whose place another has gone. */
      const after = (delay: number, then: () => void) =>
        setTimeout(() => attempt === sent.attempts && then(), delay);
      const silence = after(LONGEST_SILENCE, () => order.send(place));
      sent.left = Math.min(sent.left, Date.now());
      // Only the silence timer is left running, so nothing but a repeat after 8000 brings this
      // request on.
      if (is_dead()) return;
      if (attempt <= failures) {
        after(delay, () => {
          clearTimeout(silence);
          // `rest` comes first: it puts this request and all behind it in line, and the pause must
          // pass before `ask` makes it ready again.
          order.rest(place);
          after(PAUSE, () => order.ask(place));
        });
        return;
      }
      after(ROAD, () => {
        // The first arrival counts, since a repeat brings the server nothing new. Work of 60000
        // that arrived at 100 is answered at 60200, even if the last repeat arrives at 56100 and
        // waits only 4100 more.
        sent.arrived = Math.min(sent.arrived, Date.now());
        place.is_heard = true;
        // The server knows it when it comes again.
        after(sent.arrived + work - Date.now() + ROAD, () => {
          clearTimeout(silence);
          sent.answered = Date.now();
          order.end(place);
        });
      });
    },
  });
  // `join` has to return before this, because `send` uses `place` and may run at once.
  order.ask(place);
  return sent;
}

function play(game: readonly Move[], is_online = () => true): Sent[] {
  const order = new SendOrder(is_online);
  let end_of_tunnel = 0;
  const sent = game.map((move) => {
    vi.advanceTimersByTime(move.pause);
    // The tunnel belongs to the connection, not to its move: every attempt that sets off before
    // its end is lost, while those already under way go on.
    end_of_tunnel = Math.max(end_of_tunnel, Date.now() + (FATES[move.fate]?.tunnel ?? 0));
    return send(order, move, () => Date.now() < end_of_tunnel);
  });
  // Long enough for all to finish. Whatever is still unanswered keeps Infinity, and `fault_of`
  // reports it as waiting too long.
  vi.advanceTimersByTime(1_000_000);
  return sent;
}

const { is_edit, changes_user } = {
  is_edit: ({ role }: Move) => !!ROLES[role]?.is_edit,
  changes_user: ({ role }: Move) => !!ROLES[role]?.changes_user,
};

/** Which rule the game breaks. */
function fault_of(sent: readonly Sent[]): string | undefined {
  // One may have to wait for all the others, so their times add up, with 40000 to spare: a slow
  // step and a good one get 100000.
  const longest_wait = sent.reduce((sum, one) => sum + time_alone(one), 40_000);
  for (const [at, one] of sent.entries()) {
    if (one.answered - one.made > longest_wait) return 'one waits too long';
    const before = sent.slice(0, at);
    const overtaken = before.filter(({ arrived }) => arrived > one.arrived);
    if (changes_user(one)) {
      if (overtaken.length) return 'what was done before a change of user comes after it';
      // Until a sign-out leaves, and without a connection, its user goes on as the one he was.
      const since = one.role === 'sign_out' ? one.left : one.made;
      const behind = sent.slice(at + 1).filter(({ made }) => made > since);
      // After a failure `rest` moves a sign-out behind newer requests, which may then arrive
      // first, so it is held to this rule only if one attempt was enough.
      const is_wall = one.role !== 'sign_out' || one.attempts === 1;
      if (is_wall && behind.some(({ arrived }) => arrived < one.answered)) {
        return 'what was done behind a change of user comes before its answer';
      }
    } else if (one.role !== 'edit' && overtaken.some(is_edit)) return 'one overtakes an edit';
    else if (one.role === 'edit_of_new' && overtaken.some(({ role }) => role === 'step')) {
      return 'an edit comes before the step that makes its thing';
    }
  }
  return undefined;
}

/**
 * Seven roles with five fates give 35 moves, thus 35 single games and 1225 pairs before the random
 * rows.
 */
function* games(): Generator<Move[]> {
  const moves = Object.keys(ROLES).flatMap((role) =>
    Object.keys(FATES).map((fate) => ({ role, fate, pause: 1000 })),
  );
  for (const one of moves) {
    yield [one];
    for (const other of moves) yield [one, other];
  }
  const dice = make_dice(Number(process.env.SEED ?? 1));
  for (let game = 0; game < Number(process.env.GAMES ?? 500); game++) {
    yield Array.from({ length: 3 + dice.below(3) }, () => ({
      ...dice.one_of(moves),
      pause: dice.one_of([50, 1000, 4000, 13_000]),
    }));
  }
}

beforeAll(() => void vi.useFakeTimers());
afterAll(() => void vi.useRealTimers());

test('whatever becomes of what somebody does, it arrives in its order, and nobody waits for ever', () => {
  const faults = new Map<string, string>();
  for (const game of games()) {
    // What has been silent for so long can't be told from what the server works on, and may yet fail.
    if (['tunnel', 'times_out'].every((fate) => game.some((one) => one.fate === fate))) continue;
    const fault = fault_of(play(game));
    const told = game.map(({ pause, role, fate }) => `${pause} ${role} ${fate}`).join(', ');
    // The first game of each kind of fault is kept, so the comparison with an empty object prints
    // one example for each.
    if (fault && !faults.has(fault)) faults.set(fault, told);
  }
  expect(Object.fromEntries(faults)).toEqual({});
});

/** Each a second behind the one before, unless it says how many milliseconds. */
const played = (...rows: string[]): Sent[] =>
  play(
    rows.map((row) => {
      const [role = '', fate = '', pause = 1000] = row.split(' ');
      return { role, fate, pause: Number(pause) };
    }),
  );

// The 1 is just the pause between the two. A wait for the answer gives 60, and a sign-in behind a
// step leaves after 35, when the step must have arrived.
test.each([
  ['step', 'step', 1],
  ['step', 'edit', 1],
  ['step', 'edit_of_new', 60],
  ['step', 'sign_up', 60],
  ['step', 'sign_in', 35],
  ['stream', 'edit_of_new', 1],
  ['stream', 'sign_up', 1],
  ['stream', 'sign_out', 1],
  ['sign_in', 'edit', 60],
])(
  'the server works on a %s for a minute: a %s leaves after %i seconds',
  (first, next, seconds) => {
    const [earlier, later] = played(`${first} slow`, `${next} well`) as [Sent, Sent];
    expect(Math.round((later.left - earlier.left) / 1000)).toBe(seconds);
  },
);

test('behind what has failed all arrive in their order', () => {
  const arrivals = played(
    'step fails',
    'step slow 50',
    'step slow',
    'stream slow',
    'step well',
  ).map(({ arrived }) => arrived);
  // The second had left by then.
  arrivals.splice(1, 1);
  // The Set drops equal times, so two that arrive at the same moment fail the test too.
  expect(arrivals).toEqual([...new Set(arrivals)].sort((one, other) => one - other));
});

// In the second row the attempts fail at 100, 700 and 1300 and the last leaves at 1800 at the
// earliest, so a step made at 1500 falls into the final rest.
test.each([
  ['is on its way', 'sign_out times_out', 'step well'],
  ['rests for the last time', 'sign_out fails', 'step well 1500'],
])('what is done while a sign-out %s, and fails, arrives before it', (_, ...rows) => {
  const [sign_out, step] = played(...rows) as [Sent, Sent];
  expect(step.arrived).toBeLessThan(sign_out.arrived);
});

test('while her sign-out waits for a slow step, its user is who she was', () => {
  // The ten seconds for newer ones do not run while the slow step holds the sign-out, so a step
  // made fifteen seconds after it still goes ahead.
  const [, sign_out, step] = played('step slow', 'sign_out well', 'step well 15000') as Sent[];
  expect(step?.arrived).toBeLessThan(sign_out?.arrived ?? 0);
});

test('without a connection no time makes up for an answer', () => {
  const game = ['step', 'sign_out'].map((role) => ({ role, fate: 'tunnel', pause: 1000 }));
  const [step, sign_out] = play(game, () => false) as [Sent, Sent];
  // Offline the clock adds nothing to the time on the way, so the limit of 35 seconds is never
  // reached and only the answer frees the sign-out.
  expect(sign_out.left).toBe(step.answered);
});
