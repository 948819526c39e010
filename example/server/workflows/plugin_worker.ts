import { Worker } from 'node:worker_threads';
import type { AuthorValue } from '@/lang/contracts/values';
import { OwnerError } from '@/u/shared/errors';

const LONGEST_RUN_MS = 10_000;

interface Job {
  /** The parameters and the body of the function. */
  vars: string;
  code: string;
  given: Record<string, AuthorValue>;
  keys: Record<string, AuthorValue>;
}

/** Dates cross as records. This is the text of both functions, since the worker has no other modules. */
const crossing = `
  const read = (text) => JSON.parse(text, (_, value) =>
    value?.date === true ? new Date(value.val)
    : value?.date_range === true ? value.val.map((time) => new Date(time))
    : value);
  const write = (value) => JSON.stringify(value, function (key, text) {
    const whole = this[key];
    return whole instanceof Date ? { date: true, val: whole.getTime() } : text;
  });`;
const { read, write } = new Function(`${crossing} return { read, write };`)() as {
  read(text: string): AuthorValue;
  write(value: unknown): string | undefined;
};

/** Code that asks its context for what only other servers have often fails far from there. */
const worker_code = `
  const { parentPort, workerData } = require('node:worker_threads');
  ${crossing}
  const { vars, code, given, keys } = read(workerData);
  const tell = (outcome) => parentPort.postMessage(write(outcome));
  const lacking = new Set();
  const context = new Proxy({ keys }, {
    get(members, name) {
      if (typeof name === 'string' && !(name in members)) lacking.add('context.' + name);
      return members[name];
    },
  });
  const hint = () => lacking.size ? 'This server has no ' + [...lacking].join(', ') + '. ' : '';
  new Promise((resolve) => resolve(new Function(vars, code)(given, context))).then(
    (result) => tell({ result }),
    (error) => tell({ failure: hint() + String(error?.stack ?? error) }),
  );`;

/** Runs a function of a plugin beside the server, which goes on meanwhile, and gives its result. */
export function run_in_worker(job: Job, longest_ms = LONGEST_RUN_MS): Promise<AuthorValue> {
  const worker = new Worker(worker_code, { eval: true, env: {}, workerData: write(job) });
  return new Promise<AuthorValue>((resolve, reject) => {
    const fail = (reason: string) =>
      reject(
        new OwnerError('plugin evaluation error', {
          display: `The server code of a plugin has failed: ${reason}`,
        }),
      );
    const limit = setTimeout(
      () => fail(`it took longer than ${longest_ms / 1000} seconds`),
      longest_ms,
    );
    worker.once('message', (text: string) => {
      const { result, failure } = read(text);
      if (failure) fail(failure);
      else resolve(result);
    });
    worker.once('error', ({ message }) => fail(message));
    worker.once('exit', () => {
      clearTimeout(limit);
      fail('it ended without a result');
    });
  }).finally(() => void worker.terminate());
}
