import { anything, list, record, type Shape, text } from '../body.ts';
import { print_log } from '../log.ts';
import { Turns } from '../turns.ts';

/** Phones send some thirty searches together. */
const MOST_SEARCHES = 100;

/** Requests that travel together. */
interface Batch {
  /** Answers each of them. */
  command: string;
  requests: unknown[];
  /** What the list of the answers is called. */
  answers: string;
}

const by_id: Shape<unknown> = (value, place) => ({ id: text(value, place) });
const all = list(anything, MOST_SEARCHES);

/** Each has one list in its body. */
const batches = new Map([
  ['mget', { body: record({ ids: list(by_id) }), command: 'get', answers: 'docs' }],
  ['msearch', { body: record({ searches: all }), command: 'search', answers: 'responses' }],
  ['maggregate', { body: record({ aggregates: all }), command: 'aggregate', answers: 'responses' }],
]);

export function batch_of(name: string, body: unknown): Batch | undefined {
  const batch = batches.get(name);
  return batch && { ...batch, requests: Object.values(batch.body(body, name)).flat() };
}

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
