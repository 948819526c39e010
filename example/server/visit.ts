import {
  key_of_cookie,
  type Sessions,
  type Signed,
  set_cookie,
  set_spared_cookie,
} from './accounts/sessions.ts';
import { name_of_run } from './accounts/visitors.ts';
import type { Change } from './data/store.ts';
import { CLIENT_ADDRESS } from './incoming.ts';

export interface Became {
  user_id?: string;
  stays: boolean;
  /** Where the session is kept. */
  session?: string;
  /** He has shown his second factor by the same call. */
  has_code?: boolean;
}

/** One request of a phone, whose user may change while it is answered. */
export class Visit {
  /** Who he is. What he may, `signed` tells. */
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
  /** In any call of the request somebody has signed in or out, or has shown his second factor. */
  has_signed = false;
  /** Where the session is kept. */
  session: string | undefined;
  private has_code: boolean;
  private cookie: string | undefined;
  private spared_cookie: string | undefined;

  constructor(request: Request, sessions: Sessions) {
    this.request = request;
    this.sessions = sessions;
    this.user_id = sessions.user(request);
    this.session = sessions.key_of(request);
    this.has_code = !!this.session && sessions.has_code(this.session);
    this.name = name_of_run(request);
    this.from = request.headers.get(CLIENT_ADDRESS) ?? '';
    this.version_path = version_path(request.url);
    this.database = database_at(request.url);
  }

  /** A workflow that the server has started by itself has no session, and its user owes nothing. */
  signed(): Signed {
    // Another request may have given a name to the visitor meanwhile.
    if (!this.session) this.user_id ??= this.sessions.user(this.request);
    const { user_id, session, has_code } = this;
    return session ? this.sessions.may_act(user_id, has_code) : { user_id };
  }

  /** The phone is another user's from the reply on, or nobody's. */
  become(user_id: string | undefined, stays: boolean): void {
    this.sessions.close_unheard(this.request);
    this.enter(user_id, stays);
  }
  private enter(user_id: string | undefined, stays: boolean, has_code = false): void {
    this.sessions.close(this.request);
    const cookie = user_id && this.sessions.enter(this.request, user_id, has_code);
    this.user_id = user_id;
    this.session = cookie && key_of_cookie(cookie);
    this.has_code = !!this.session && this.sessions.has_code(this.session);
    this.became = { user_id, stays, session: this.session, has_code: this.has_code };
    this.has_signed = true;
    this.sessions.note_run(this.request, this.database, this.session);
    this.cookie = set_cookie(this.request, cookie, stays);
  }
  /**
   * For a phone that may not have heard the answer: the session of that time stays, unless it was ended
   * since.
   */
  become_again({ user_id, stays, session, has_code }: Became): void {
    // It has heard: a new cookie might be lost, and the old one would open nothing any more.
    if (session && session === this.session) return;
    if (!user_id || (session && this.sessions.is_open(session)))
      this.enter(user_id, stays, has_code);
  }
  /** Fields that will name the user once he has shown his second factor. */
  note_unsigned(changes: Change[]): void {
    if (this.session) this.sessions.note_unsigned(this.session, changes);
  }
  /**
   * The user has shown his second factor. A token spares this phone or browser the next code. Gives what
   * he has written before.
   */
  note_code(token?: string): Change[] {
    this.has_code = true;
    this.has_signed = true;
    if (this.became) this.became = { ...this.became, has_code: true };
    if (token) this.spared_cookie = set_spared_cookie(this.request, token);
    return this.session ? this.sessions.note_code(this.session) : [];
  }
  end_sessions(user_id: string, but_this_one: boolean): void {
    this.sessions.close_all(user_id, but_this_one ? this.session : undefined);
  }
  /** Whether nobody has signed in by another request meanwhile: that is not to be taken back. */
  is_latest(): boolean {
    return this.sessions.is_latest(this.request, this.session);
  }
  /** Takes back what has happened since, when the function fails. */
  attempt<T>(fn: () => T): T {
    const before = { ...this };
    try {
      return fn();
    } catch (error) {
      Object.assign(this, before);
      throw error;
    }
  }
  /** With who the phone is: it takes no word for nobody. */
  with_user(answers: object): object {
    return { ...answers, kestro_session_uid: this.user_id };
  }
  reply(answers: object): Response {
    const reply = Response.json(this.with_user(answers));
    for (const cookie of [this.is_latest() && this.cookie, this.spared_cookie]) {
      if (cookie) reply.headers.append('set-cookie', cookie);
    }
    return reply;
  }
}

/** What an address of the app's server begins with where it names a version. */
export const version_path = (url: string): string =>
  /^\/version-[^/]+/.exec(new URL(url).pathname)?.[0] ?? '';

/** Whose data an address means. */
export const database_at = (url: string): string =>
  database_of({ app_version: version_path(url).replace('/version-', '') || 'live' });

/** All versions called "live" share their data, and so do all others. */
export const database_of = ({
  app_version = '',
  temp_db,
}: {
  app_version?: string;
  temp_db?: string;
}): string => temp_db || (/^live(\.|$)/.test(app_version) ? 'live' : 'test');
