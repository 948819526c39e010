import { hash } from 'node:crypto';
import { A_MONTH, type Store } from '../data/store.ts';

interface Named {
  /** Where the session is kept that he was given. */
  session: string;
  database: string;
}

/** What an app calls this run of itself. */
export const name_of_run = ({ headers }: Request): string => headers.get('x-kestro-pl') ?? '';

/** Older apps made the name of the time: that anybody can guess. */
const UNGUESSED = /^[\w-]{22,}$/;

/**
 * Who does something without having signed in may get a user of his own by it. Until the answer has brought him the
 * cookie of that session, he is known by the name of the run. This opens no account, whoever may have read it in a log.
 */
export function visitors(store: Store, user_of: (session: string) => string | undefined) {
  const named = store.kept<Named>('visitor');

  const key_of = (request: Request): string | undefined => {
    const run = name_of_run(request);
    return UNGUESSED.test(run) ? hash('sha256', run) : undefined;
  };

  /** Of whoever has signed in last, or has got his name. */
  function latest(request: Request): (Named & { user_id: string }) | undefined {
    const key = key_of(request);
    const last = key && named.get(key);
    const user_id = last && user_of(last.session);
    return user_id ? { ...last, user_id } : undefined;
  }

  return {
    note(request: Request, database: string, session: string | undefined): void {
      const key = key_of(request);
      if (key && session) named.put(key, { session, database });
      else if (key) named.drop(key);
    },
    /** Whether nobody has signed in since by another request of the run. */
    is_latest: (request: Request, session: string | undefined): boolean =>
      !key_of(request) || latest(request)?.session === session,
    find(request: Request): { user_id: string; session: string } | undefined {
      const last = latest(request);
      const user = last && store.thing(last.database, last.user_id)?.data;
      return user && !user.user_signed_up && !user.authentication ? last : undefined;
    },
    drop_old: () => named.drop_before(Date.now() - A_MONTH),
  };
}
