import { randomUUID } from 'node:crypto';

export type Sessions = ReturnType<typeof sessions>;

/** Who is signed in. A phone is known by the cookie that its session was given, and by nothing else. */
export function sessions() {
  const users = new Map<string, string>();
  return {
    /** Signs the user in and gives the `Cookie` header of the session. */
    open(user_id: string): string {
      const secret = randomUUID();
      users.set(secret, user_id);
      return `example_live_u2main=${secret}`;
    },
    /** The user who asks; nobody, when no session's cookie comes with the request. */
    user(request: Request): string | undefined {
      const cookies = (request.headers.get('cookie') ?? '').split(/; */);
      const secrets = cookies.map((cookie) => cookie.slice(cookie.indexOf('=') + 1));
      return users.get(secrets.find((secret) => users.has(secret)) ?? '');
    },
  };
}
