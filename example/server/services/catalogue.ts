import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { json } from 'node:stream/consumers';
import { first_things } from '../first_things.ts';
import { take_port } from '../take_port.ts';
import { catalogue_accounts } from './catalogue_accounts.ts';

interface Book {
  number: string;
  title: string;
  author: string;
  pages: number;
  genre: string;
}

const books: Book[] = first_things
  .filter(({ type }) => type === 'custom.book')
  .map(({ changes }, index) => ({
    number: `978-${String(index + 1).padStart(2, '0')}`,
    title: String(changes?.title_text),
    author: String(changes?.author_text),
    pages: Number(changes?.pages_number),
    genre: String(changes?.genre_option_genre),
  }));

const summary_of = ({ title, author, pages }: Book): string =>
  `“${title}” is by ${author},\r\nhas ${pages} pages — and wants to be read to the end.`;

/** How a summary is written, word by word, by the media type that is accepted. */
const formats: Record<string, { word(text: string): string; end(words: number): string }> = {
  'text/event-stream': {
    word: (text) => `event: word\ndata: ${JSON.stringify({ text })}\n\n`,
    end: (words) => `event: end\ndata: ${JSON.stringify({ words })}\n\n`,
  },
  'application/x-ndjson': {
    word: (text) => `${JSON.stringify({ text })}\n`,
    end: (words) => `${JSON.stringify({ words })}\n`,
  },
  'text/plain': { word: (text) => text, end: () => '' },
};

/** What somebody may want to see go wrong: "?answer=half". */
const failures: Record<string, (reply: ServerResponse, key?: unknown) => void> = {
  401: (reply, key) => send(reply, { reason: `The key "${key}" opens nothing` }, 401),
  404: (reply) => send(reply, { reason: 'The catalogue has no such book' }, 404),
  500: (reply) => send(reply, { reason: 'The catalogue is being sorted' }, 500),
  no_json: (reply) => void reply.end('<h1>Closed on Sundays</h1>'),
  nothing: (reply) => void reply.destroy(),
  half(reply) {
    reply.writeHead(200, { 'content-type': 'text/plain' });
    reply.write('Half of the', () => setTimeout(() => reply.destroy(), 200));
  },
};

/**
 * A public service of books, for apps to call:
 *
 *     GET /books/978-01             a book by its number
 *     GET /books?search=emma        those that have the text in their title or author's name
 *     GET /books/978-01/summary     written word by word, `pause` milliseconds apart
 *     POST /recommendations         a line about a book, from an app that has a key
 *     GET /login                    where its readers sign in to apps (`catalogue_accounts`)
 */
export async function start_catalogue(port = 0, host = '127.0.0.1') {
  const accounts = catalogue_accounts();
  const server = createServer(async (request, reply) => {
    try {
      if (!(await accounts(request, reply))) await answer(request, reply);
    } catch {
      reply.destroy();
    }
  });
  return {
    port: await take_port(server, port, host),
    async close() {
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}

async function answer(request: IncomingMessage, reply: ServerResponse) {
  const { url = '/', method, headers } = request;
  const { pathname, searchParams } = new URL(url, 'http://catalogue');
  const failure = searchParams.get('answer') ?? '';
  if (Object.hasOwn(failures, failure)) {
    return failures[failure]?.(reply, headers['x-api-key']);
  }

  if (method === 'POST' && pathname === '/recommendations') {
    if (!headers['x-api-key']) return send(reply, { reason: 'Who recommends it?' }, 401);
    recommendations.push((await json(request)) as { number: string; line: string });
    return send(reply, { receipt: `R-${recommendations.length}` });
  }
  const [, place, number, part] = pathname.split('/');
  const book = books.find((one) => one.number === number);
  if (place === 'books' && !number) return send(reply, search(searchParams.get('search') ?? ''));
  if (place !== 'books' || !book) return failures[404]?.(reply);
  if (part === 'summary') {
    return write(reply, summary_of(book), headers.accept, Number(searchParams.get('pause') ?? 40));
  }
  return send(reply, book);
}

const recommendations: Array<{ number: string; line: string }> = [];

function search(text: string): { total: number; books: Book[] } {
  const sought = text.toLowerCase();
  const found = books.filter(({ title, author }) =>
    `${title} ${author}`.toLowerCase().includes(sought),
  );
  return { total: found.length, books: found };
}

const send = (reply: ServerResponse, body: object, status = 200): void =>
  void reply.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body));

async function write(reply: ServerResponse, text: string, accepted = '', pause: number) {
  const type = Object.keys(formats).find((one) => accepted.includes(one)) ?? 'text/plain';
  const { word, end } = formats[type] as (typeof formats)[string];
  const words = text.match(/\S+\s*/g) ?? [];
  reply.writeHead(200, { 'content-type': `${type}; charset=utf-8` });
  for (const one of words) {
    // A letter, and a line break, may lie across two pieces.
    const bytes = Buffer.from(word(one));
    const cut = bytes.findLastIndex((byte) => byte > 127 || byte === 10);
    for (const piece of [bytes.subarray(0, Math.max(cut, 0)), bytes.subarray(Math.max(cut, 0))]) {
      if (piece.length) reply.write(piece);
      await new Promise((resolve) => setTimeout(resolve, pause / 2));
    }
  }
  reply.end(end(words.length));
}
