import { optional_pause } from './async/k_fiber';
import { create_hash } from './create_hash';

export function digest(text: string, encoding = 'utf8'): string {
  const hasher = create_hash('md5');
  hasher.update(text, encoding);
  return hasher.digest('hex');
}

/**
 * The MD5 of a whole value. What is appended here is a data format: the server gives the same value
 * the same id. An object that was met before appends nothing, so a cycle ends.
 */
export function incremental_digest(value: unknown): string {
  const hasher = create_hash('md5');
  const met = new Set<object>();
  let visits = 0;

  const visit = (member: unknown): void => {
    if (++visits % 100 === 0) optional_pause('add incremental digest');
    if (typeof member === 'string') {
      hasher.update(`s|${member.replaceAll('|', '||')}`);
    } else if (typeof member !== 'object' || member === null) {
      hasher.update(`r|${String(member)}`);
    } else if (!met.has(member)) {
      met.add(member);
      hasher.update(member instanceof Date ? `os|d|${member}` : 'os|');
      for (const [key, inner] of Object.entries(member)) {
        hasher.update(`${key}|`);
        visit(inner);
      }
      hasher.update('|oe');
    }
  };

  visit(value);
  return hasher.digest('hex');
}
