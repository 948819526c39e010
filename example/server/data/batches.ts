import { anything, list, record, text } from '../body.ts';
import { print_log } from '../log.ts';
import { Turns } from '../turns.ts';

/** Phones send some thirty searches together. */
const MOST_SEARCHES = 100;

const ids = record({ ids: list(text) });
const searches = record({ searches: list(anything, MOST_SEARCHES) });
const aggregates = record({ aggregates: list(anything, MOST_SEARCHES) });

/** Requests that travel together: which command answers each, and what the list of the answers is called. */
interface Batch {
  command: string;
  requests: unknown[];
  answers: string;
}

const batches = new Map<string, (body: unknown, place: string) => Batch>([
  [
    'mget',
    (body, place) => ({
      command: 'get',
      requests: ids(body, place).ids.map((id) => ({ id })),
      answers: 'docs',
    }),
  ],
  [
    'msearch',
    (body, place) => ({
      command: 'search',
      requests: searches(body, place).searches,
      answers: 'responses',
    }),
  ],
  [
    'maggregate',
    (body, place) => ({
      command: 'aggregate',
      requests: aggregates(body, place).aggregates,
      answers: 'responses',
    }),
  ],
]);

export const batch_of = (command: string, body: unknown): Batch | undefined =>
  batches.get(command)?.(body, command);

/** In characters. */
const PIECE = 100_000;

/** Each is answered when the answers before it are on their way: however many they are, the server holds but one. */
async function* written(
  { command, requests, answers }: Batch,
  ask: (command: string, body: unknown, turns: Turns) => Promise<unknown>,
): AsyncGenerator<Buffer> {
  const turns = new Turns();
  let text = `{"${answers}":[`;
  for (const [at, request] of requests.entries()) {
    if (text.length > PIECE) {
      yield Buffer.from(text);
      text = '';
    }
    if (turns.are_over()) await turns.next();
    text += (at ? ',' : '') + JSON.stringify(await ask(command, request, turns));
  }
  yield Buffer.from(`${text}]}`);
}

export async function answer_batch(...asked: Parameters<typeof written>): Promise<Response> {
  const pieces = written(...asked);
  // What goes wrong so far can still be told.
  let next = await pieces.next();
  const body = new ReadableStream<Uint8Array>({
    async pull(controller) {
      if (next.done) {
        controller.close();
        return;
      }
      controller.enqueue(next.value);
      next = await pieces.next().catch((error) => {
        print_log('error', 'An answer has broken off', error);
        throw error;
      });
    },
  });
  return new Response(body, { headers: { 'content-type': 'application/json' } });
}
