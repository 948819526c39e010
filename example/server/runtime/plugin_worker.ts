import { type ChildProcess, spawn } from 'node:child_process';
import { availableMemory, execPath, platform } from 'node:process';
import type { AuthorValue } from '@/lang/contracts/values';
import { OwnerError } from '@/u/shared/errors';
import { answer_worker, type Job, type Means } from './plugin_answers.ts';
import process_code from './plugin_process.mjs?raw';

/** It may have to wait for an outside service. */
const LONGEST_RUN_MS = 30_000;

/** Characters that the log takes of one run. */
const MOST_WRITTEN = 10_000;

/** In MB. */
const MOST_MEMORY = 256;

/** It reads no file, starts nothing, opens no database, and finds nothing in its environment. */
const NODE_OPTIONS = [
  ...['--permission', '--no-experimental-sqlite', '--disable-sigusr1', '--no-warnings'],
  ...[`--max-old-space-size=${MOST_MEMORY}`, '--input-type=module', '--eval', process_code],
];
/** Seconds of a processor, and KB of memory, of which Node reserves the half and uses little. */
const LIMITS = 'ulimit -t 20; ulimit -d 1200000';
const [command, options] =
  platform === 'win32'
    ? [execPath, NODE_OPTIONS]
    : ['/bin/sh', ['-c', `${LIMITS}; exec nice env -i "$0" "$@"`, execPath, ...NODE_OPTIONS]];

const REASONS: Partial<Record<NodeJS.Signals, string>> = {
  SIGABRT: 'it needs too much memory',
  SIGTRAP: 'it needs too much memory',
  SIGXCPU: 'it has worked for 20 seconds',
  SIGKILL: 'it has worked for 20 seconds',
};

/** Runs a function of a plugin beside the server, which goes on meanwhile, and gives its result. */
export async function run_in_worker(
  job: Job,
  means: Means,
  longest_ms = LONGEST_RUN_MS,
): Promise<AuthorValue> {
  await turn();
  const worker: ChildProcess = spawn(command, options, {
    cwd: '/',
    env: {} as NodeJS.ProcessEnv,
    stdio: ['ignore', 'pipe', 'pipe', 'pipe', 'pipe'],
  });
  let written = '';
  for (const output of [worker.stdout, worker.stderr]) {
    output?.on('data', (text) => {
      if (written.length < MOST_WRITTEN) written += text;
    });
  }
  let limit: ReturnType<typeof setTimeout> | undefined;
  return new Promise<AuthorValue>((resolve, reject) => {
    const fail = (reason: string) =>
      reject(
        new OwnerError('plugin evaluation error', {
          display: `The server code of ${job.name ?? 'a plugin'} has failed: ${reason}`,
          is_for_owner: true,
        }),
      );
    limit = setTimeout(() => fail(`it took longer than ${longest_ms / 1000} seconds`), longest_ms);
    worker.once('error', ({ message }) => fail(message));
    worker.once('close', (_, signal) => {
      if (written) means.log(written.slice(0, MOST_WRITTEN));
      fail((signal && REASONS[signal]) ?? 'it ended without a result');
    });
    answer_worker(worker, job, means, { resolve, fail });
  }).finally(() => {
    clearTimeout(limit);
    worker.kill('SIGKILL');
    pass_turn();
  });
}

/** Most wait for outside services, and need nothing but memory: half of what there is. */
const RUNNING_AT_ONCE = Math.max(8, Math.floor(availableMemory() / 2 / (MOST_MEMORY * 2 ** 20)));
let running = 0;
const waiting: Array<() => void> = [];

async function turn(): Promise<void> {
  if (running === RUNNING_AT_ONCE) await new Promise<void>((go) => waiting.push(go));
  else running++;
}
function pass_turn(): void {
  const next = waiting.shift();
  if (next) next();
  else running--;
}
