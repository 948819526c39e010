import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import type { StyleRecord } from './css_text';
import type { ComponentStyle } from './properties';

type Getter<T> = () => T;
/** A style with what the stylesheet made ahead says of it. */
type Listed = readonly [style: ComponentStyle, cached: StyleRecord | undefined];

/** What a component's styles come to, worked out once for all instances of an element. */
export interface StylePlan {
  styles: readonly Listed[];
  /** What no stylesheet brings, and so holds from the first draw: for the node, and by selector. */
  inline: StyleRecord;
  below: Record<string, StyleRecord>;
}

/** With a cache only those styles count that it knows. */
export function plan_styles(
  styles: readonly ComponentStyle[],
  cached?: readonly (StyleRecord | undefined)[],
): StylePlan {
  const plan: StylePlan = { styles: [], inline: {}, below: {} };
  plan.styles = styles
    .map((style, at): Listed => [style, cached?.[at]])
    .filter(([, record]) => !cached || record);
  for (const [{ selector, notInStylesheet }, record] of plan.styles) {
    if (selector) plan.below[selector] ??= {};
    if (!notInStylesheet) continue;
    Object.assign(selector ? (plan.below[selector] as StyleRecord) : plan.inline, record);
  }
  return plan;
}

interface ElementStyles {
  own: Getter<StyleRecord>;
  /** In the editor: for what wraps the element. */
  outer: Getter<StyleRecord>;
  /** By selector, with one member for each that follows its style. */
  below: Record<string, StyleRecord>;
}

/** Follows the styles for one instance. */
export function follow_styles(
  plan: StylePlan,
  instance: WebElementInstance,
  has_been_seen: Getter<boolean>,
): ElementStyles {
  const own: Getter<StyleRecord>[] = [];
  const outer: Getter<StyleRecord>[] = [];
  const below = new Map<string, Getter<StyleRecord>[]>();
  const is_edited = instance.edit_mode();
  const stands_alone = instance.thumbnail_mode() && !instance.parent();
  for (const selector of Object.keys(plan.below)) below.set(selector, []);
  for (const [style, cached] of plan.styles) {
    const { selector, outerPositioning } = style;
    if (outerPositioning && stands_alone && !selector) continue;
    const group = selector ? below.get(selector) : outerPositioning && is_edited ? outer : own;
    group?.push(style.createClientWatcher(instance, cached, has_been_seen));
  }
  const by_selector = {};
  for (const [selector, styles] of below) {
    const get = () => merge(plan.below[selector], styles);
    Object.defineProperty(by_selector, selector, { get, enumerable: true });
  }
  return { own: () => merge(plan.inline, own), outer: () => merge({}, outer), below: by_selector };
}

const merge = (
  base: StyleRecord | undefined,
  styles: readonly Getter<StyleRecord>[],
): StyleRecord => Object.assign({}, base, ...styles.map((style) => style()));
