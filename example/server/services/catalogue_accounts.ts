import { hash, randomBytes } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { text } from 'node:stream/consumers';
import { form_of } from '../body.ts';

/** Readers of the catalogue, who may sign in to apps by it. */
const readers = [
  { id: 41, name: 'Clara', password: 'wuthering' },
  { id: 42, name: 'Henri', password: 'verne' },
];

/** The apps that may send their users here, each with the secret by which it is known. */
const apps: Record<string, { secret: string; addresses: RegExp }> = {
  'reading-list': {
    secret: 'secret-of-the-reading-list',
    addresses: /^(?:(?:kestro|app-example):|http:\/\/example\.apps\.localhost(?::\d+)?\/)/,
  },
};

interface Grant {
  reader: number;
  client_id: string;
  redirect_uri: string;
  /** Of the proof key, which only the app that asked for the code can show. Pages have none. */
  code_challenge: string;
}

const json = (reply: ServerResponse, body: object, status = 200): void =>
  void reply.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body));
const redirect = (reply: ServerResponse, address: URL): void =>
  void reply.writeHead(302, { location: address.href }).end();

/**
 * Signing in by OAuth 2, with a proof key (RFC 7636):
 *
 *     GET /login      asks the reader for his name and his password, then sends him back with a code
 *     POST /token     takes the code, and gives a token
 *     GET /me         tells who has the token
 */
export function catalogue_accounts() {
  const codes = new Map<string, Grant>();
  const tokens = new Map<string, number>();

  function asked(address: URL): Omit<Grant, 'reader'> & { state: string } {
    const of = (name: string) => address.searchParams.get(name) ?? '';
    const grant = {
      client_id: of('client_id'),
      redirect_uri: of('redirect_uri'),
      state: of('state'),
      code_challenge: of('code_challenge'),
    };
    if (!apps[grant.client_id]?.addresses.test(grant.redirect_uri)) throw 400;
    return grant;
  }

  const routes: Record<
    string,
    (request: IncomingMessage, reply: ServerResponse, address: URL) => void
  > = {
    'GET /login'(_, reply, address) {
      asked(address);
      reply.writeHead(200, { 'content-type': 'text/html; charset=utf-8' }).end(login_page);
    },
    async 'POST /login'(request, reply, address) {
      const { state, ...grant } = asked(address);
      const form = form_of(await text(request));
      const reader = readers.find(
        ({ name, password }) => name === form.get('name') && password === form.get('password'),
      );
      if (!reader) throw 401;
      const code = randomBytes(16).toString('hex');
      codes.set(code, { ...grant, reader: reader.id });
      const back = new URL(grant.redirect_uri);
      back.searchParams.set('code', code);
      back.searchParams.set('state', state);
      redirect(reply, back);
    },
    async 'POST /token'(request, reply) {
      const form = form_of(await text(request));
      const code = form.get('code') ?? '';
      const grant = codes.get(code);
      codes.delete(code);
      const verifier = form.get('code_verifier');
      const proof = verifier ? hash('sha256', verifier, 'base64url') : '';
      const is_asked_by_app =
        grant &&
        form.get('client_id') === grant.client_id &&
        form.get('client_secret') === apps[grant.client_id]?.secret &&
        form.get('redirect_uri') === grant.redirect_uri &&
        proof === grant.code_challenge;
      if (!is_asked_by_app) throw 401;
      const access_token = randomBytes(16).toString('hex');
      tokens.set(access_token, grant.reader);
      json(reply, { access_token, token_type: 'bearer', expires_in: 3600 });
    },
    'GET /me'({ headers }, reply) {
      const id = tokens.get(headers.authorization?.replace('Bearer ', '') ?? '');
      const reader = readers.find((one) => one.id === id);
      if (!reader) throw 401;
      json(reply, { reader: { id: reader.id, name: reader.name } });
    },
  };

  /** False for addresses that belong to something else. */
  return async (request: IncomingMessage, reply: ServerResponse): Promise<boolean> => {
    const address = new URL(request.url ?? '/', 'http://catalogue');
    const route = routes[`${request.method} ${address.pathname}`];
    if (!route) return false;
    try {
      await route(request, reply, address);
    } catch (status) {
      if (typeof status !== 'number') throw status;
      json(reply, { reason: 'The catalogue does not know you' }, status);
    }
    return true;
  };
}

const login_page = `<!doctype html>
<html lang="en">
  <meta name="viewport" content="width=device-width">
  <title>The catalogue</title>
  <h1>Sign in to the catalogue</h1>
  <form method="post">
    <label>Name <input name="name" required></label>
    <label>Password <input name="password" type="password" required></label>
    <button>Sign in</button>
  </form>
</html>`;
