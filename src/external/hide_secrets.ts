import { escape_regex } from '@/apiconnectorbase/regex_utilities';
import type { AuthorValue } from '@/lang/contracts/values';
import { forms_of } from '@/shared/secrets';

/** A shorter value may stand in what an app reads by chance, and no key is shorter. */
export const SHORTEST_KEY = 8;

/** What a service has said, without the secrets with which the call was made. */
export function hide_secrets(text: string, call: AuthorValue, shortest = 1): string {
  const lengths = new Map<string, number>();
  const secrets: readonly unknown[] = call?.get_values_to_sanitize?.() ?? [];
  for (const secret of secrets) {
    const { length } = String(secret ?? '');
    if (length < shortest) continue;
    for (const form of forms_of(String(secret))) lengths.set(form, length);
  }
  if (!lengths.size) return text;
  // A short one that begins a longer one would uncover the rest of it.
  const known = [...lengths.keys()].sort((a, b) => b.length - a.length).map(escape_regex);
  return text.replace(new RegExp(known.join('|'), 'g'), (one) => `sanitized${lengths.get(one)}`);
}
