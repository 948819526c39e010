import { hash } from 'node:crypto';
import { A_MONTH, type Store } from './data/store.ts';
import { hourly } from './hourly.ts';

/** The name that a client gives to a request, the same for all its attempts. */
export const name_of_request = (request: Request): string | null =>
  request.headers.get('x-kestro-fiber-id');

/** A change that comes again changes nothing: somebody else may have gone on from it. */
export function once(store: Store) {
  const known = store.kept<{ answer: unknown; digest: string }>('edit');
  const forget_old = hourly(() => known.drop_before(Date.now() - A_MONTH));

  return (name: string | null, body: unknown, change: () => unknown): unknown => {
    if (!name) return change();
    forget_old();
    const digest = hash('sha256', JSON.stringify(body));
    const first = known.get(name);
    if (first?.digest === digest) return first.answer;
    return store.together(() => {
      const answer = change();
      known.put(name, { answer, digest });
      return answer;
    });
  };
}
