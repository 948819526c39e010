import { VAR_IDENTIFIER } from '@/constants/color_tokens';
import { color_property_to_rgba } from '@/lang/color_tokens';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import type { Instance } from '@/lang/evaluation/instance';
import { has_bbcode } from '@/u/client/dom';
import { rgb_to_hex } from '@/u/shared/colors';
import {
  change_email_addresses,
  change_outside_tags,
  change_web_addresses,
} from './bare_addresses';

interface TextProperties {
  text: AuthorValue;
  /** That of the links that are made here; without one they look like the text. */
  link_color?: string | null;
  nofollow?: boolean | null;
}

export interface NativeText {
  text: AuthorValue;
  /** Whether the text is to be drawn with its markup interpreted. */
  apply_bbcode_transform: boolean;
}

/** What a text element shows on the phone. Reads its properties as the running computation. */
export function computeText(instance: Instance, _native: true): NativeText {
  const plain = !!instance.get_static_property('no_bbcode');
  const with_links = !!instance.get_static_property('recognize_links');
  const text = evaluate_property(instance, 'text');
  const has_markup = (value: AuthorValue) => typeof value === 'string' && has_bbcode(value);
  // An author who wants no markup may still show some: then it stands there as it was written.
  if (!with_links || (plain && has_markup(text))) {
    return { text, apply_bbcode_transform: !plain && has_markup(text) };
  }
  const linked = replace_links_emails(instance, {
    text,
    link_color: evaluate_property(instance, 'link_color'),
    nofollow: evaluate_property(instance, 'nofollow'),
  });
  return { text: linked, apply_bbcode_transform: plain || has_markup(linked) };
}

/** Makes links, in BBCode, of the web and mail addresses that stand bare in the text. */
export function replace_links_emails(
  instance: Pick<Instance, 'run_mode'>,
  { text, link_color, nofollow }: TextProperties,
): AuthorValue {
  if (typeof text !== 'string' || !instance.run_mode()) return text;
  const paint = painter(link_color);
  const option = nofollow === true ? ' nofollow=true' : '';

  function link_web(address: string): string {
    // A file of the reader's own can't be opened from here.
    if (/^file:/i.test(address)) return address;
    const target = /^\w+:/.test(address) ? address : `http://${address}`;
    return paint(`[url=${target}${option}]${address}[/url]`);
  }
  const link_email = (address: string) => paint(`[email=${address}]${address}[/email]`);

  return change_outside_tags(text, (bare) =>
    change_web_addresses(bare, link_web, (rest) => change_email_addresses(rest, link_email)),
  );
}

function painter(link_color: string | null | undefined): (link: string) => string {
  const color = color_property_to_rgba(link_color);
  if (!color || color.includes(VAR_IDENTIFIER)) return (link) => link;
  const { code } = rgb_to_hex(color);
  return (link) => `[color=${code}]${link}[/color]`;
}
