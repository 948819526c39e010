import { MINUTE_MS } from '../../../src/constants/time.ts';
import type { Routes } from '../answer.ts';
import { form_of } from '../body.ts';
import type { Store } from '../data/store.ts';
import { bad_request } from '../refusal.ts';
import { Visit, version_path } from '../visit.ts';
import type { Accounts, Grant } from './accounts.ts';
import { type Sessions, set_cookie } from './sessions.ts';

interface World {
  store: Store;
  accounts: Accounts;
  sessions: Sessions;
  /** Links that begin so lead back into the app. */
  schemes: () => string[];
}

type Named = Partial<Grant> & { user_id: string };

/** What the links in mails lead to, and the page on which apps let their users log in. */
export function account_pages({ store, accounts, sessions, schemes }: World): Routes {
  function granted(kind: Grant['kind'], request: Request, again = false): Named | undefined {
    const token = query_of(request).get('token') ?? '';
    const { user_id, ...grant } = accounts.use_token(kind, token, again) ?? {};
    return user_id ? { ...grant, user_id } : undefined;
  }

  /** A code goes to nobody but the app: on phones by a link of its own, in browsers to its pages. */
  function way_back(request: Request, address = query_of(request).get('redirect_uri')): URL {
    const way = URL.parse(address ?? '');
    const is_own =
      way && (schemes().includes(way.protocol) || way.origin === new URL(request.url).origin);
    if (!is_own) throw bad_request('This address does not belong to the app');
    return way;
  }

  return {
    /**
     * Mail programs look at links before their user does, and a text of some user may show the link of his own account
     * as a picture: to ask for the page signs nobody in, and leaves the link as it is.
     */
    'GET /log_in': () => small_page('Log in', AT_ONCE),
    'POST /log_in': (request) => {
      const grant = granted('log in', request);
      if (!grant) return too_old(request);
      const cookie = set_cookie(request, sessions.enter(request, grant.user_id), grant.stays);
      return new Response(null, {
        status: 303,
        headers: { location: first_page(request), 'set-cookie': cookie },
      });
    },
    'GET /confirm_email': (request) => {
      // His mail program may have opened it before him.
      const grant = granted('confirm address', request, true);
      if (!grant) return too_old(request);
      const { user_id, email, database = 'live' } = grant;
      const { authentication } = store.thing(database, user_id)?.data ?? {};
      const known = (authentication as { email?: { email?: string } } | undefined)?.email;
      if (known?.email === email) {
        const confirmed = { email: { email, email_confirmed: true } };
        const changes = { authentication: { ...(authentication as object), ...confirmed } };
        store.write([{ id: user_id, type: 'user', changes }], database);
      }
      return new Response(null, { status: 302, headers: { location: first_page(request) } });
    },

    'GET /api/1.1/mobile/browser-login': (request) => {
      way_back(request);
      return login_page('');
    },
    'POST /api/1.1/mobile/browser-login': async (request) => {
      const back = way_back(request);
      const { database, from } = new Visit(request, sessions);
      const form = form_of(await request.text());
      const [email, password] = [form.get('email') ?? '', form.get('password') ?? ''];
      const user_id = await accounts.user_with(database, email, password, from);
      if (!user_id) {
        return login_page('<p role="alert">The address or the password is wrong.</p>');
      }
      back.searchParams.set(
        'code',
        accounts.make_token({ kind: 'browser login', user_id }, MINUTE_MS),
      );
      const state = query_of(request).get('state');
      if (state) back.searchParams.set('state', state);
      return new Response(null, { status: 302, headers: { location: back.href } });
    },
    /** For providers that know one address of an app only: the login's state names the way on. */
    'GET /api/1.1/oauth_redirect': (request) => {
      const told = query_of(request);
      const back = way_back(request, return_address(told.get('state') ?? ''));
      for (const [name, value] of told) back.searchParams.set(name, value);
      return new Response(null, { status: 302, headers: { location: back.href } });
    },
  };
}

/** Of the same version of the app. */
const first_page = ({ url }: Request): string => version_path(url) || '/';

const query_of = (request: Request): URLSearchParams => new URL(request.url).searchParams;

/** Phones encode the state once more than pages do. */
function return_address(state: string): string {
  try {
    const { used_redirect_url } = JSON.parse(
      state.startsWith('{') ? state : decodeURIComponent(state),
    );
    return String(used_redirect_url);
  } catch {
    return '';
  }
}

/** Without a button beside it: pressed twice, the link would be too old. */
const AT_ONCE = `<form method="post"><noscript><button>Log in</button></noscript></form>
  <script>document.forms[0].submit()</script>`;

const login_page = (message: string): Response =>
  small_page(
    'Log in',
    `${message}
  <form method="post">
    <label>E-mail <input name="email" type="email" autocomplete="username" required></label>
    <label>Password <input name="password" type="password" autocomplete="current-password" required></label>
    <button>Log in</button>
  </form>`,
  );

const too_old = (request: Request): Response =>
  small_page(
    'This link is too old',
    `<p>Please ask for a new one.</p>
  <a href="${first_page(request)}">Go to the app</a>`,
    410,
  );

const small_page = (title: string, content: string, status = 200): Response =>
  new Response(
    `<!doctype html>
<html lang="en">
  <meta name="viewport" content="width=device-width">
  <title>${title}</title>
  <style>
    body { font: 16px system-ui; max-width: 20rem; margin: 15vh auto; padding: 0 1rem }
    input, button { font: inherit; width: 100%; box-sizing: border-box; padding: .6rem; margin: .3rem 0 1rem }
  </style>
  <h1>${title}</h1>
  ${content}
</html>`,
    { status, headers: { 'content-type': 'text/html; charset=utf-8' } },
  );
