import { BBCODE_TAGS } from '@/constants/bbcode';

/*
 * Finds the addresses that stand bare in a text. A text may be a picture that somebody pasted, so
 * each search takes a time that grows with the length of the text, whatever is in it.
 */

type Change = (part: string) => string;

const opening_tag = `\\[(${BBCODE_TAGS.join('|')})(?=[=\\s\\]])`;
/** Whatever stands between these tags belongs to them. */
const enclosing_tags = ['url', 'email', 'img', 'video', 'youtube'];
const closing_tag = new RegExp(`\\[/(?:${enclosing_tags.join('|')})\\]`, 'iy');

/** Changes the text around opening tags, and around all that links and media enclose. */
export function change_outside_tags(text: string, change: Change): string {
  const openings = new RegExp(opening_tag, 'gi');
  const closings = new Map(
    enclosing_tags.map((name) => [name, new RegExp(`\\[/${name}\\]`, 'gi')]),
  );
  let result = '';
  let done = 0;
  for (let opening = openings.exec(text); opening; opening = openings.exec(text)) {
    let end = text.indexOf(']', opening.index) + 1;
    if (!end) break;
    const name = opening[1]?.toLowerCase() ?? '';
    const closing = closings.get(name);
    if (closing) {
      closing.lastIndex = end;
      if (closing.test(text)) end = closing.lastIndex;
      else closings.delete(name);
    }
    result += change(text.slice(done, opening.index)) + text.slice(opening.index, end);
    done = openings.lastIndex = end;
  }
  return result + change(text.slice(done));
}

const body = "[-\\w+&@#/%=~|$?!:,.']";
/** Parentheses belong to an address when they are closed in it. */
const address_rest = new RegExp(`(?:${body}+|\\(${body}*\\))*`, 'y');
const punctuation = "?!:,.'";

/** `rest` changes what stands between the web addresses. */
export function change_web_addresses(text: string, change: Change, rest: Change): string {
  const starts = /(?:https?|ftp|file):\/\/|(?:www|ftp)\./gi;
  let result = '';
  let done = 0;
  for (let start = starts.exec(text); start; start = starts.exec(text)) {
    const end = end_of_web_address(text, starts.lastIndex);
    if (end === starts.lastIndex) continue;
    const address = text.slice(start.index, end);
    const changed = is_closed_at(text, end) ? address : change(address);
    result += rest(text.slice(done, start.index)) + changed;
    done = starts.lastIndex = end;
  }
  return result + rest(text.slice(done));
}

/** Punctuation at the end belongs to the sentence. */
function end_of_web_address(text: string, start: number): number {
  address_rest.lastIndex = start;
  address_rest.test(text);
  let end = address_rest.lastIndex;
  while (end > start && punctuation.includes(text.charAt(end - 1))) end--;
  return end;
}

const local_character = /[\w+.-]/;
const domain_rest = /[\w.-]*/y;

export function change_email_addresses(text: string, change: Change): string {
  let result = '';
  let done = 0;
  for (let at = text.indexOf('@'); at >= 0; at = text.indexOf('@', at + 1)) {
    let start = at;
    while (start > done && local_character.test(text.charAt(start - 1))) start--;
    const domain = domain_at(text, at + 1);
    if (start === at || domain.lastIndexOf('.') < 1) continue;
    const end = at + 1 + domain.length;
    const address = text.slice(start, end);
    result += text.slice(done, start) + (is_closed_at(text, end) ? address : change(address));
    done = end;
  }
  return result + text.slice(done);
}

function domain_at(text: string, start: number): string {
  domain_rest.lastIndex = start;
  domain_rest.test(text);
  let end = domain_rest.lastIndex;
  while (end > start && text.charAt(end - 1) === '.') end--;
  return text.slice(start, end);
}

/** Such an address is the whole of a link whose opening tag is odd. */
function is_closed_at(text: string, end: number): boolean {
  closing_tag.lastIndex = end;
  return closing_tag.test(text);
}
