import { CLIENT_ADDRESS } from './incoming.ts';
import { key_of_cookie, type Sessions, set_cookie } from './sessions.ts';

export interface Became {
  user_id?: string;
  stays: boolean;
  /** Where the session is kept. */
  session?: string;
}

/** One request of a phone, whose user may change while it is answered. */
export class Visit {
  user_id: string | undefined;
  readonly database: string;
  /** What addresses of the same version of the app begin with: nothing for the live one. */
  readonly version_path: string;
  /** Names one run of the app. */
  readonly name: string;
  private readonly request: Request;
  /** The address of the client. */
  readonly from: string;
  private readonly sessions: Sessions;
  /** Somebody whose session has ended goes on as if it had not: nothing is done in his name. */
  is_refused = false;
  /** Present when somebody has signed in or out meanwhile. */
  became: Became | undefined;
  private cookie: string | undefined;

  constructor(request: Request, sessions: Sessions) {
    this.request = request;
    this.sessions = sessions;
    this.user_id = sessions.user(request);
    this.name = request.headers.get('x-kestro-pl') ?? '';
    this.from = request.headers.get(CLIENT_ADDRESS) ?? '';
    const [path = '', version] = /^\/version-([^/]+)/.exec(new URL(request.url).pathname) ?? [];
    this.version_path = path;
    this.database = database_of({ app_version: version ?? 'live' });
  }

  /** The phone is another user's from the reply on, or nobody's. */
  become(user_id: string | undefined, stays: boolean): void {
    this.sessions.close(this.request);
    const cookie = user_id && this.sessions.open(user_id, this.request.url);
    this.user_id = user_id;
    this.became = { user_id, stays, session: cookie && key_of_cookie(cookie) };
    this.cookie = set_cookie(this.request, cookie, stays);
  }
  /** For a phone that has not heard the answer: a session that was ended since stays so. */
  become_again({ user_id, stays, session }: Became): void {
    if (!user_id || (session && this.sessions.end(session))) this.become(user_id, stays);
  }
  end_sessions(user_id: string, but_this_one: boolean): void {
    this.sessions.close_all(user_id, but_this_one ? this.request : undefined);
  }
  /** Takes back what has happened since, when the function fails. */
  attempt<T>(fn: () => T): T {
    const { user_id, became, cookie } = this;
    try {
      return fn();
    } catch (error) {
      Object.assign(this, { user_id, became, cookie });
      throw error;
    }
  }
  /** With who the phone is: it takes no word for nobody. */
  signed(answers: object): object {
    return { ...answers, kestro_session_uid: this.user_id };
  }
  reply(answers: object): Response {
    const reply = Response.json(this.signed(answers));
    if (this.cookie) reply.headers.append('set-cookie', this.cookie);
    return reply;
  }
}

/** All versions called "live" share their data, and so do all others. */
export const database_of = ({
  app_version = '',
  temp_db,
}: {
  app_version?: string;
  temp_db?: string;
}): string => temp_db || (/^live(\.|$)/.test(app_version) ? 'live' : 'test');
