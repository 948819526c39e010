import { parse } from '@bbob/parser';
import { BBCODE_TAGS } from '@/constants/bbcode';
import { href_attributes, is_code } from './links';

/** A piece of text, or what stands between two tags. */
export type BBNode = string | BBTag;

export interface BBTag {
  /** In lower case. */
  tag: string;
  /** What follows the tag's name, as in "[size=3]". */
  value: string | undefined;
  content: BBNode[];
}

interface Parsed {
  tag: string;
  attrs: Record<string, string>;
  content: (string | Parsed)[] | null;
  start: { from: number; to: number };
  /** Absent where nothing closes the tag. */
  end?: { to: number };
}

const known = new Set(BBCODE_TAGS);

/** What stands deeper is shown as it was written: texts come from users, too. */
const DEEPEST = 50;

/** Brackets that are no markup are text: "[1]". An unknown tag that is closed draws nothing. */
export function read_bbcode(source: string): BBNode[] {
  const read = (nodes: readonly (string | Parsed)[], depth: number): BBNode[] => {
    const found: BBNode[] = [];
    for (const node of nodes) {
      const one = typeof node === 'string' ? node : read_tag(node, depth);
      const last = found.at(-1);
      if (typeof one === 'string' && typeof last === 'string') found[found.length - 1] = last + one;
      else found.push(one);
    }
    return found;
  };
  function read_tag({ tag, attrs, content, start, end }: Parsed, depth: number): BBNode {
    const name = tag.toLowerCase();
    if ((!known.has(name) && !end) || depth > DEEPEST) {
      return source.slice(start.from, end?.to ?? start.to);
    }
    const value = attrs.href ?? Object.values(attrs)[0];
    return { tag: name, value, content: read(content ?? [], depth + 1) };
  }
  return read(parse(source, { caseFreeTags: true }) as unknown as Parsed[], 1);
}

export const text_of = (nodes: readonly BBNode[]): string =>
  nodes.map((node) => (typeof node === 'string' ? node : text_of(node.content))).join('');

/** Where a link leads; nothing for what must not be opened. */
export function address_of({ tag, value, content }: BBTag): string | undefined {
  // Options follow the address after a blank.
  const written = (value || text_of(content)).trim().split(/\s/, 1)[0] ?? '';
  if (!written || is_code(written)) return undefined;
  if (tag === 'email') return `mailto:${written}`;
  const has_place =
    written.includes('//') || href_attributes.includes(written.split(':', 1)[0] ?? '');
  const address = has_place ? written : `//${written}`;
  return address.startsWith('//') ? `https:${address}` : address;
}
