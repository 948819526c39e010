import type { AuthorValue } from '@/lang/contracts/values';
import { optional_pause } from './async/k_fiber';
import { is_plain_record } from './k_object';

/**
 * The length of the value's JSON text, without writing it: escapes do not count, and an object that
 * is met again counts once, so that cyclic data has a length too.
 */
export function incremental_json_length(
  value: AuthorValue,
  filter: (key: string, value: AuthorValue) => boolean = () => true,
): number {
  const met = new Set<object>();
  const waiting: AuthorValue[] = [];
  let visits = 0;

  const visit = (member: AuthorValue): number => {
    if (++visits % 100 === 0) optional_pause('incremental json length');
    if (typeof member === 'string') return member.length + 2;
    if (typeof member === 'number' || typeof member === 'boolean') return String(member).length;
    if (member === null) return 4;
    if (typeof member !== 'object') return 0;
    if (member instanceof Uint8Array) return member.byteLength + 2;
    if (!met.has(member)) {
      met.add(member);
      waiting.push(member);
    }
    return 0;
  };

  let length = visit(value);
  while (waiting.length > 0) {
    const holder = waiting.pop();
    let members = 0;
    if (Array.isArray(holder)) {
      members = holder.length;
      for (const member of holder) length += visit(member);
    } else if (is_plain_record(holder)) {
      for (const [key, member] of Object.entries(holder)) {
        if (member === undefined || !filter(key, member)) continue;
        members++;
        length += key.length + 3 + visit(member);
      }
    } else continue;
    length += 2 + Math.max(0, members - 1);
  }
  return length;
}
