import type { ChildProcess } from 'node:child_process';
import type { Duplex } from 'node:stream';
import type { AuthorValue } from '@/lang/contracts/values';
import { get_original, is_public_thing } from '@/plugins/public_values';
import { ExpectedError } from '@/u/shared/errors';
import { own } from '@/u/shared/k_object';
import type { Step } from './methods.ts';

/** What the process is told at its start. */
export interface Job {
  /** For whoever reads of its failure. */
  name?: string;
  /** The parameters and the body of the function. */
  vars: string;
  code: string;
  /** Things and lists as code on phones is given them. */
  properties: Record<string, AuthorValue>;
  keys: Record<string, AuthorValue>;
  /** Newer code waits for what it asks by itself. */
  gives_promises?: boolean;
  /** The oldest code reads dates as texts, and lists from a start to an end. */
  fix_server_dates?: boolean;
  old_server_list?: boolean;
}

export interface Means {
  /** What the code may ask for beside its properties, by name. */
  context: Record<string, (...given: AuthorValue[]) => unknown>;
  read: Step['meanwhile'];
  /** Takes what the code writes to its console. */
  log(text: string): void;
}
interface Listener {
  resolve(result: AuthorValue): void;
  fail(reason: string): void;
}

/** Characters of a message of the process, and of answers that it doesn't read. */
const LARGEST = 50_000_000;

/**
 * The server's end of both pipes. Whatever comes there is a claim: the code can name only things and
 * lists that it was given, and do with them what code on phones can.
 */
export function answer_worker(
  { stdio }: ChildProcess,
  job: Job,
  { context, read }: Pick<Means, 'context' | 'read'>,
  { resolve, fail }: Listener,
): void {
  const given: AuthorValue[] = [];
  const write = (message: object) => `${to_text(message, given, job)}\n`;

  async function answer({ id, ref, member, given: values = [] }: AuthorValue): Promise<string> {
    try {
      const target = ref === undefined ? context : given[Number(ref)];
      const fn = own<AuthorValue>(target, member);
      if (typeof fn !== 'function') throw new ExpectedError(`This server has no ${member}`);
      return write({ id, value: await read(() => fn(...values)) });
    } catch (error) {
      return write({ id, failure: (error as Error).message });
    }
  }
  async function hear(pipe: Duplex, line: string): Promise<void> {
    const { result, failure, ...question } = JSON.parse(line);
    if (failure !== undefined) fail(String(failure));
    else if (result !== undefined) resolve(await read(() => result_in(line, given)));
    else if (pipe.writableLength > LARGEST) fail('it asks for more than it reads');
    else pipe.write(await answer(question));
  }

  const pipes = stdio.slice(3) as unknown as Duplex[];
  for (const pipe of pipes) {
    let rest = '';
    // The process may end while something is written to it. Whoever waits for its result knows.
    pipe.on('error', () => {});
    pipe.setEncoding('utf8');
    pipe.on('data', (text: string) => {
      rest += text;
      if (rest.length > LARGEST) fail('its answer is too large');
      if (!text.includes('\n')) return;
      const lines = rest.split('\n');
      rest = lines.pop() ?? '';
      for (const line of lines) hear(pipe, line).catch((error: Error) => fail(error.message));
    });
  }
  pipes[0]?.write(write(job));
}

/** Things and lists stay here: the code is given their numbers. */
const to_text = (message: object, given: AuthorValue[], { fix_server_dates = true }: Job): string =>
  JSON.stringify(message, function (this: AuthorValue, key, value) {
    const whole = this[key];
    if (whole instanceof Date) {
      return fix_server_dates ? { kestro: 'date', time: whole.getTime() } : value;
    }
    if (typeof whole?.get !== 'function') return value;
    const ref = given.push(whole) - 1;
    if (!is_public_thing(whole)) return { kestro: 'list', ref };
    return { kestro: 'thing', ref, id: get_original(whole)._id?.() };
  });

/** In the form that data types take from code: things of the app by their ids. */
function result_in(line: string, given: AuthorValue[]): AuthorValue {
  const to_stored = (thing: AuthorValue) => {
    const original = get_original(thing) ?? null;
    return original?._id?.() ?? original;
  };
  return JSON.parse(line, (_, value) => {
    const known = given[value?.ref];
    if (value?.kestro === 'date') return new Date(value.time);
    if (value?.kestro === 'thing') return to_stored(known);
    if (value?.kestro === 'list') return known?.get(0, known.length()).map(to_stored);
    return value;
  }).result;
}
