import type { AuthorValue } from '@/lang/contracts/values';
import { has_bbcode } from '@/u/client/dom';
import { rgb_to_hex } from '@/u/shared/colors';
import { bbcode_to_html } from '@/web/bbcode_to_html';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';

const WEB_ADDRESS =
  /(?:(?:https?|ftp|file):\/\/|www\.|ftp\.)(?:\([-A-Z0-9+&@#/%=~_|$?!:,.]*\)|[-A-Z0-9+&@#/%=~_|$?!:,.])*(?:\([-A-Z0-9+&@#/%=~_|$?!:,.]*\)|[A-Z0-9+&@#/%=~_|$])/gi;
/** Begins where a word does: else a long text without blanks would be searched from each letter. */
const EMAIL_ADDRESS = /(^|[^a-z0-9+._-])([a-z0-9+._-]+@[a-z0-9._-]+\.[a-z0-9_-]+)/gi;

/** Marks addresses in a text up as links. */
export function recognize_links(
  text: string,
  { nofollow, link_color }: { nofollow?: AuthorValue; link_color?: AuthorValue },
): string {
  const code = link_color && rgb_to_hex(link_color).code;
  const coloured = (tag: string) => (code ? `[color=${code}]${tag}[/color]` : tag);
  return text
    .replace(WEB_ADDRESS, (address) => {
      const target = address.includes('http') ? address : `http://${address}`;
      return coloured(`[url=${target}${nofollow ? ' nofollow=true' : ''}]${address}[/url]`);
    })
    .replace(
      EMAIL_ADDRESS,
      (_, before, address) => before + coloured(`[email=${address}]${address}[/email]`),
    );
}

/** Writes the text of an element as runtime versions up to 3 did. */
export function write_older_text(
  instance: WebElementInstance,
  block: JQuery,
  { text: given, nofollow, link_color }: Record<string, AuthorValue>,
): void {
  const is_set = (name: string) => !!instance.get_static_property(name);
  let text: AuthorValue = given ?? '';
  if (is_set('recognize_links') && instance.run_mode() && typeof text === 'string') {
    text = recognize_links(text, { nofollow, link_color });
  }
  if (is_set('no_bbcode') && typeof text === 'string' && has_bbcode(text)) {
    block.text(text).css('white-space', 'pre-wrap');
  } else block.html(bbcode_to_html(text));
}
