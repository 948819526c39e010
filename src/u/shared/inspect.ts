/**
 * Turns a value into text by recursion: `inspect` starts with nothing around the value, and `show`
 * hands down the list of objects that enclose a member. That list serves both the cycle check and
 * the depth limit.
 */
const MAX_DEPTH = 4;
const MAX_MEMBERS = 100;

/** A text that shows any value to a person. It never fails, whatever the value holds. */
export function inspect(value: unknown): string {
  return show(value, []);
}

function show(value: unknown, around: unknown[]): string {
  try {
    if (typeof value === 'string') return around.length ? JSON.stringify(value) : value;
    if (typeof value === 'function') return `[function ${value.name || 'without a name'}]`;
    if (typeof value !== 'object' || value === null) return String(value);
    if (around.includes(value)) return '[circular]';
    if (value instanceof Date || value instanceof Error || value instanceof RegExp) {
      return String(value);
    }
    const is_list = Array.isArray(value);
    const name = is_list ? '' : (value.constructor?.name ?? 'Object');
    if (around.length === MAX_DEPTH) return `[${name || 'list'}]`;
    // A new list per branch: an object met twice side by side is shown twice, and only an ancestor
    // counts as circular.
    const within = [...around, value];
    const keys = Object.keys(value);
    const members = keys.slice(0, MAX_MEMBERS).map((key) => {
      const member = show((value as Record<string, unknown>)[key], within);
      return is_list ? member : `${key}: ${member}`;
    });
    if (keys.length > MAX_MEMBERS) members.push(`... ${keys.length - MAX_MEMBERS} more`);
    if (is_list) return `[${members.join(', ')}]`;
    return `${name === 'Object' ? '' : `${name} `}{${members.join(', ')}}`;
  } catch {
    // A getter that throws makes its whole holder unreadable, since the holder's call reads the
    // member.
    return '[unreadable]';
  }
}
