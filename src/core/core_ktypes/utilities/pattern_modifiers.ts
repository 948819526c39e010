/*
 * A pattern says "(?i:word)" where case doesn't matter: authors have no other way to tell. The phones'
 * engine reads no such modifiers, so there each part of the group is written out.
 */

const GROUP = /^\(\?([ims]*)(?:-([ims]*))?:/;
/** What is copied as it is: escapes with their text, and the heads of other groups. */
const WHOLE = /^(?:\\(?:k<\w+>|u[\da-f]{4}|x[\da-f]{2}|c[a-z]|[\s\S])|\(\?(?:<?[=!]|:|<\w+>))/i;
const RANGE = /^([^\\\]])-([^\\\]])/;

const LINE_END = '\\n\\r\\u2028\\u2029';
/** By the modifier: what a sign means that it concerns. */
const written: Record<string, [modifier: string, text: string]> = {
  '.': ['s', '[^]'],
  '^': ['m', `(?<![^${LINE_END}])`],
  $: ['m', `(?![^${LINE_END}])`],
};

/** The same pattern without modifiers. */
export function without_modifiers(pattern: string): string {
  const open = [''];
  let result = '';
  let in_class = false;
  let rest = pattern;
  const take = (length: number, text = rest.slice(0, length)) => {
    result += text;
    rest = rest.slice(length);
  };

  while (rest) {
    const [sign = ''] = rest;
    const modifiers = open.at(-1) as string;
    const [whole] = WHOLE.exec(rest) ?? [];
    const [head, on = '', off = ''] = (!in_class && GROUP.exec(rest)) || [];
    const ignores_case = modifiers.includes('i');
    if (head) {
      open.push([...modifiers, ...on].filter((one) => !off.includes(one)).join(''));
      take(head.length, '(?:');
    } else if (whole && (sign === '\\' || !in_class)) {
      if (sign === '(') open.push(modifiers);
      take(whole.length);
    } else if (in_class) {
      in_class = sign !== ']';
      const [range = sign] = RANGE.exec(rest) ?? [];
      take(range.length, ignores_case ? in_both_cases(range) : range);
    } else {
      if (sign === '(') open.push(modifiers);
      if (sign === ')') open.pop();
      in_class = sign === '[';
      const [modifier = 'i', text = `[${in_both_cases(sign)}]`] = written[sign] ?? [];
      const is_changed = modifiers.includes(modifier) && (written[sign] || has_case(sign));
      take(1, is_changed ? text : sign);
    }
  }
  return result;
}

const has_case = (sign: string): boolean => sign.toLowerCase() !== sign.toUpperCase();

/** Of a sign or a range, within brackets. */
function in_both_cases(signs: string): string {
  const others = [signs.toLowerCase(), signs.toUpperCase()].filter((other) => other !== signs);
  return [signs, ...others.filter((other) => other.length === signs.length)].join('');
}
