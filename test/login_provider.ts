/** An outside service that wants to know who calls: by OAuth 1, by tokens, and by signed assertions. */
import { createHmac, createVerify } from 'node:crypto';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';

/**
 * OAuth 1 wants these five characters escaped too, which encodeURIComponent leaves as they are:
 * "!" becomes %21 and "*" becomes %2A.
 */
const percent = (value: string) =>
  encodeURIComponent(value).replace(
    /[!'()*]/g,
    (one) => `%${one.charCodeAt(0).toString(16).toUpperCase()}`,
  );

type Fields = Record<string, string>;

interface Known {
  /** By OAuth 1 token; "" for those who have none yet. */
  secrets: Fields;
  /** Knows whose assertions are signed. */
  public_key: string;
}

export async function start_login_provider({ secrets, public_key }: Known) {
  const seen: string[] = [];

  /** Checks the signature as RFC 5849 describes it, and gives what was signed. */
  function signed_fields({ method, url = '/', headers }: IncomingMessage, body: string): Fields {
    const address = new URL(url, `http://${headers.host}`);
    const header = headers.authorization ?? '';
    // Takes the name="value" pairs out of the header; the scheme in front of them has no such form
    // and drops out.
    const given = Array.from(header.matchAll(/(\w+)="([^"]*)"/g), ([, name = '', value = '']) => [
      name,
      decodeURIComponent(value),
    ]);
    // The signature can't be part of what it signs, so it is set apart before the fields are
    // gathered.
    const { oauth_signature, ...oauth } = Object.fromEntries(given) as Fields;
    const all = [...Object.entries(oauth), ...address.searchParams, ...new URLSearchParams(body)];
    // Sorted only once they are encoded, since the order of the encoded texts is what both sides
    // must agree on.
    const pairs = all.map(([name, value]) => `${percent(name)}=${percent(value)}`).sort();
    const base = [method ?? '', address.origin + address.pathname, pairs.join('&')];
    // The app's secret and the token's, each encoded, around a "&" that stays even when the second
    // is empty. A request without a token uses the secret stored under "".
    const key = `app%20secret&${percent(secrets[oauth.oauth_token ?? ''] ?? '')}`;
    // The pairs are encoded a second time here, as one part of the three: a space in a value, %20
    // in its pair, is %2520 in the signed text.
    const signature = createHmac('sha1', key).update(base.map(percent).join('&')).digest('base64');
    if (signature !== oauth_signature || oauth.oauth_consumer_key !== 'app') throw 401;
    return Object.fromEntries(all);
  }

  function claims_of(assertion: string): Record<string, unknown> {
    // An assertion without a third part gets an empty signature, which then fails the check below.
    const [header, claims, signature = ''] = assertion.split('.') as [string, string, string?];
    // What is signed is the encoded text as it was sent, so the claims are decoded only after the
    // check.
    const check = createVerify('RSA-SHA256').update(`${header}.${claims}`);
    if (!check.verify(public_key, signature, 'base64url')) throw 401;
    const told = JSON.parse(Buffer.from(claims, 'base64url').toString());
    // `exp` counts seconds, Date.now() milliseconds.
    if (told.exp * 1000 < Date.now()) throw 401;
    return told;
  }

  const ended = new Set<string>();
  let refresh_token = '';
  /** The last one for each, until that is ended; a refresh token serves once. */
  function token(name: unknown) {
    let access_token = `token of ${name}`;
    // Once "token of ann" has ended, the next is "new token of ann", then "new new token of ann".
    // Until then the same name gets the same token again.
    while (ended.has(access_token)) access_token = `new ${access_token}`;
    // One variable serves all grants, so only the refresh token given last is accepted. The name
    // stands at its end, where the refresh grant reads it back: "refresh 0 ann" leads to "ann".
    refresh_token = `refresh ${ended.size} ${name}`;
    return { access_token, refresh_token, expires_in: 60 };
  }
  const grants: Record<string, (form: Fields) => object> = {
    password: ({ username, password }) => {
      if (password !== 'pass & word') throw 401;
      return token(username);
    },
    authorization_code: ({ code, client_secret, code_verifier }) => {
      // The code contains the verifier it belongs to: "code for xyz" is good only with the
      // verifier "xyz".
      if (client_secret !== 'app secret' || code !== `code for ${code_verifier}`) throw 401;
      return token('ann');
    },
    refresh_token(form) {
      if (form.refresh_token !== refresh_token) throw 400;
      return token(form.refresh_token.split(' ').at(-1));
    },
    'urn:ietf:params:oauth:grant-type:jwt-bearer': ({ assertion = '' }) =>
      token(claims_of(assertion).sub ?? claims_of(assertion).iss),
  };

  const routes: Record<string, (request: IncomingMessage, body: string) => object | string> = {
    '/request_token'(request, body) {
      if (!signed_fields(request, body).oauth_callback) throw 400;
      return 'oauth_token=asks&oauth_token_secret=for%20now';
    },
    '/access_token'(request, body) {
      if (signed_fields(request, body).oauth_verifier !== 'allowed') throw 401;
      return 'oauth_token=ann&oauth_token_secret=of%20ann&user_id=42';
    },
    '/signed': (request, body) => ({ signed: signed_fields(request, body).q }),
    '/token'(_, body) {
      const form = Object.fromEntries(new URLSearchParams(body));
      const grant = grants[form.grant_type ?? ''];
      if (!grant) throw 400;
      return grant(form);
    },
    '/me'({ headers, url = '' }) {
      // The token may come in the header or in the query. "Bearer " is cut off only for the
      // comparison with ended tokens; the reply repeats what was sent.
      const by = headers.authorization ?? new URL(url, 'http://a').searchParams.get('access_token');
      if (ended.has(by?.replace('Bearer ', '') ?? '')) throw 401;
      return { id: 7, by };
    },
  };

  const server = createServer(async (request, reply) => {
    const body = await text(request);
    const path = (request.url ?? '').split('?')[0] ?? '';
    seen.push(path);
    try {
      // Handlers run synchronously, so whatever they throw lands in the catch below. A path
      // without a handler gets an empty reply with status 200.
      const told = routes[path]?.(request, body) ?? '';
      reply.end(typeof told === 'string' ? told : JSON.stringify(told));
    } catch (status) {
      // Refusals are thrown as bare numbers and become the status; any other error becomes a 500.
      reply.writeHead(typeof status === 'number' ? status : 500).end(`Refused: ${body}`);
    }
  });
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    /** The paths that were asked for. */
    seen,
    /** The token opens nothing from now on, whatever was said of its end. */
    end: (access_token: string) => void ended.add(access_token),
    // Connections still open would otherwise keep the server from finishing its close.
    close: () => {
      server.closeAllConnections();
      server.close();
    },
  };
}
