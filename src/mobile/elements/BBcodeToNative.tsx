/*
 * Draws BBcode as React Native text and views. The source is read into a tree of nodes, which draw
 * walks from the outside in, handing each level a Scope with the style, font and link that hold
 * there. Inline tags make a changed Scope and stay in their line; block tags end the line and
 * stand between the lines. Both kinds call draw again for their content, so tags nest freely, and
 * a Scope is copied rather than changed, so that what follows a tag is drawn as before it.
 */
import { Fragment, type ReactNode, useMemo, useState } from 'react';
import {
  Platform,
  type StyleProp,
  StyleSheet,
  Text,
  type TextProps,
  type TextStyle,
  View,
} from 'react-native';
import {
  address_of,
  type BBNode,
  type BBTag,
  read_bbcode,
  text_of,
} from '@/core/core_elements/shared/bbcode';
import { optimize_image } from '@/core/core_elements/shared/image_utils';
import { error } from '@/logger';
import { canOpenURL, openURL } from '@/platform/links';
import { ensure_kestro_error } from '@/u/shared/errors';
import { own } from '@/u/shared/k_object';
import { handleColor } from '../handleColor';
import { Picture } from '../Picture';
import { get_font } from '../styles/fonts';
import type { Style } from '../styles/rules';

/** The font of the text element. */
export interface OuterFontStyle {
  fontFamily: string;
  fontWeight: string;
  fontSize: number;
}

/** What holds for a piece of text, from all that stands around it. */
interface Scope {
  style: StyleProp<TextStyle>;
  /**
   * Its size follows the size tags, because draw_raised works out its box and letters from it.
   */
  font: OuterFontStyle;
  /**
   * Bold and italic are kept apart from the style so that nested tags can choose one font for
   * both.
   */
  bold?: boolean;
  italic?: boolean;
  /** The address of the link around it. */
  link?: string;
}

interface Props {
  source: string;
  font: OuterFontStyle;
  /** Of the text element itself. */
  style: StyleProp<TextStyle>;
}

/** The text's lines and the blocks between them. */
export function BBcodeToNative({ source, font, style }: Props): ReactNode {
  const nodes = useMemo(() => read_bbcode(source), [source]);
  // Kept apart from the reading, so that a new style doesn't parse the source again. It only helps
  // where callers pass the same font and style objects from draw to draw.
  return useMemo(() => draw(nodes, { font, style }, true), [nodes, font, style]);
}

/**
 * The top level and blocks start a line. Inline content doesn't, as it goes on in the line around
 * it, and so keeps its leading breaks.
 */
function draw(nodes: readonly BBNode[], scope: Scope, starts_line = false): ReactNode[] {
  const drawn: ReactNode[] = [];
  let line: ReactNode[] = [];
  let is_at_start = starts_line;
  function end_line() {
    if (line.length) {
      drawn.push(
        <Text key={drawn.length} style={scope.style} {...link_props(scope.link)}>
          {line}
        </Text>,
      );
    }
    // A new array, since the Text just pushed still holds the old one.
    line = [];
    is_at_start = true;
  }
  for (const node of nodes) {
    const block = typeof node === 'string' ? undefined : own(blocks, node.tag);
    if (typeof node === 'string') {
      // A block ends its own line.
      const text = is_at_start ? node.replace(/^\n+/, '') : node;
      // A text of breaks alone is empty here when it follows a block. It adds no line, and the
      // next text still counts as the start.
      if (text) line.push(text);
      if (text) is_at_start = false;
    } else if (block) {
      // The text so far must be pushed before the block, or it would end up below it.
      end_line();
      drawn.push(<Fragment key={drawn.length}>{block(node, scope)}</Fragment>);
    } else {
      line.push(<Fragment key={line.length}>{draw_inline(node, scope)}</Fragment>);
      is_at_start = false;
    }
  }
  end_line();
  return drawn;
}

/** Nothing for a tag that is unknown here. */
function draw_inline(node: BBTag, scope: Scope): ReactNode {
  const change = own(inline, node.tag);
  if (change) return draw(node.content, change(node, scope));
  return node.tag in raised ? draw_raised(node, scope) : null;
}

/**
 * The later style wins, so an inner tag overrides the outer ones only in what it names.
 */
const styled = (scope: Scope, style: TextStyle): Scope => ({
  ...scope,
  style: [scope.style, style],
});

/** Bold and slanted letters have font files of their own, in the family of the text element. */
const with_font = (scope: Scope): Scope => {
  // For bold around italic this runs twice: first for bold alone, then for both, and the second
  // font lies on top of the first.
  const { fontFamily, fontWeight } = scope.font;
  const { bold, italic } = scope;
  return styled(scope, get_font(fontFamily, fontWeight, { bold, italic }));
};

/**
 * Without an address the text has neither role nor handler, and reads as plain text.
 */
const link_props = (address: string | undefined): TextProps =>
  address ? { accessibilityRole: 'link', onPress: () => open(address) } : {};

/**
 * Nobody waits for this promise when a link is pressed, so a failure is logged here instead of
 * being thrown. An address that the device can't open does nothing.
 */
async function open(address: string): Promise<void> {
  try {
    if (await canOpenURL(address)) await openURL(address);
  } catch (failure) {
    error('Error opening link', { error: ensure_kestro_error(failure) });
  }
}

const line_height = (size: number) => size * 1.2;
const bbcodeSizeToFontSize = new Map([
  ['1', 12],
  ['2', 14],
  ['3', 16],
  ['4', 18],
  ['5', 22],
  ['6', 28],
  ['7', 36],
]);

/** Tags that change the text in them, and leave it in its line. */
const inline: Record<string, (tag: BBTag, scope: Scope) => Scope> = {
  b: (_, scope) => with_font({ ...scope, bold: true }),
  i: (_, scope) => with_font({ ...scope, italic: true }),
  u: (_, scope) => styled(scope, { textDecorationLine: 'underline' }),
  s: (_, scope) => styled(scope, { textDecorationLine: 'line-through' }),
  color: ({ value }, scope) =>
    value ? styled(scope, { color: handleColor(value.trim()) }) : scope,
  font: ({ value = '' }, scope) => {
    // Where get_font names no family, the name is used as it was written.
    const { fontFamily = value } = get_font(value, scope.font.fontWeight);
    return value ? styled(scope, { fontFamily }) : scope;
  },
  size({ value = '' }, scope) {
    const fontSize = bbcodeSizeToFontSize.get(value.trim());
    // A size outside of the table, such as 9, leaves the text as it was.
    if (!fontSize) return scope;
    const sized = styled(scope, { fontSize, lineHeight: line_height(fontSize) });
    return { ...sized, font: { ...scope.font, fontSize } };
  },
  // The link is replaced even when the tag gives no address, so such a tag inside another link
  // takes the outer one away.
  url: (tag, scope) => ({ ...scope, link: address_of(tag) }),
  email: (tag, scope) => ({ ...scope, link: address_of(tag) }),
  a: (tag, scope) => ({ ...scope, link: address_of(tag) }),
};

const raised = { sup: 'flex-start', sub: 'flex-end' } as const;

/** In a box as high as the line around it. */
function draw_raised({ tag, content }: BBTag, scope: Scope): ReactNode {
  // In text of size 20 the letters get 14 with a line of 16.8, in a box 24 high. "sup" puts them
  // at its top and "sub" at its bottom.
  const around = scope.font.fontSize;
  const fontSize = Math.floor(around * 0.7);
  const box: Style = {
    height: line_height(around),
    // Else a browser puts the letters on the line again. There the box is low enough by itself.
    verticalAlign: 'bottom',
    justifyContent: raised[tag as keyof typeof raised],
    marginBottom: tag === 'sub' && Platform.OS !== 'web' ? -4 : 0,
  };
  const letters = { fontSize, lineHeight: line_height(fontSize) };
  return <View style={box}>{draw(content, styled(scope, letters))}</View>;
}

type DrawBlock = (tag: BBTag, scope: Scope) => ReactNode;

/**
 * The row places the text as a whole, and textAlign the lines within it. Text doesn't shrink in a
 * row by itself: without flexShrink long lines would run out of the view instead of wrapping.
 */
const aligned =
  (textAlign: 'left' | 'center' | 'right'): DrawBlock =>
  ({ content }, scope) => (
    <View style={styles[textAlign]}>
      {draw(without_end(content), styled(scope, { textAlign, flexShrink: 1 }), true)}
    </View>
  );

const list: DrawBlock = ({ tag, content }, scope) => {
  // Whatever stands between the items is dropped, such as line breaks, and so doesn't count in the
  // numbers of an ordered list.
  const items = content.filter(
    (node): node is BBTag => typeof node !== 'string' && node.tag === 'li',
  );
  return (
    <View style={styles.list}>
      {items.map((item, at) => (
        <View key={at} style={[styles.item, at === 0 && styles.first_item]}>
          <Text style={[scope.style, styles.marker]}>{tag === 'ul' ? '•' : `${at + 1}.`}</Text>
          <View style={styles.item_content}>{draw(without_end(item.content), scope, true)}</View>
        </View>
      ))}
    </View>
  );
};

/** Tags that stand between the lines. */
const blocks: Record<string, DrawBlock> = {
  left: aligned('left'),
  center: aligned('center'),
  right: aligned('right'),
  // Needs no row around it, since justified lines are to fill the whole width.
  justify: ({ content }, scope) => draw(content, styled(scope, { textAlign: 'justify' }), true),
  ul: list,
  ol: list,
  // Outside of a list.
  li: ({ content }, scope) => <View style={styles.item}>{draw(content, scope, true)}</View>,
  hr: () => <View style={styles.rule} />,
  img: ({ value, content }) => {
    const address = optimize_image(text_of(content).trim());
    return address && <SizedPicture address={address} size={value} />;
  },
};

/** The line break that ends a block shows none. */
function without_end(nodes: readonly BBNode[]): BBNode[] {
  // Takes one break only: "two\n\n" keeps its first. The nodes are copied, as the memo in
  // BBcodeToNative keeps the originals for later draws.
  const last = nodes.at(-1);
  return typeof last === 'string' ? [...nodes.slice(0, -1), last.replace(/\n$/, '')] : [...nodes];
}

/** In the size that its tag gives, as in "100x50", else in its own, as far as there is room. */
function SizedPicture({ address, size = '' }: { address: string; size?: string }) {
  const [loaded, set] = useState<{ width: number; height: number }>();
  // "100x50" gives 100 and 50. With "100", an empty size or letters, a number is missing, 0 or
  // NaN, and the picture's own size is used.
  const [width, height] = size.split('x').map(Number);
  const given = width && height ? { width, height } : undefined;
  // Known only once the picture has loaded. One of 800 by 400 in a space 300 wide is narrowed to
  // 300, and the ratio makes it 150 high.
  const own_size = loaded && {
    width: loaded.width,
    maxWidth: '100%' as const,
    aspectRatio: loaded.width / loaded.height,
  };
  return (
    <Picture source={address} style={given ?? own_size} onLoad={({ source }) => set(source)} />
  );
}

const styles = StyleSheet.create({
  left: { flexDirection: 'row', justifyContent: 'flex-start' },
  center: { flexDirection: 'row', justifyContent: 'center' },
  right: { flexDirection: 'row', justifyContent: 'flex-end' },
  list: { marginLeft: 16 },
  item: { flexDirection: 'row', alignItems: 'flex-start', marginBottom: 2 },
  first_item: { marginTop: 16 },
  item_content: { flexShrink: 1 },
  marker: { marginRight: 6 },
  rule: { height: 0.5, backgroundColor: '#999999', marginVertical: 8 },
});
