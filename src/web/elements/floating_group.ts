/*
 * Turns a floating group's properties into one style record and keeps it on the group's node.
 * floating_style works out the offsets of the four sides once, hands them to the width, height and
 * vertical rules, and merges the partial records. position_canvas has keep_styled apply the
 * result, puts the node in the body or in its container, and then runs the steps that depend on
 * its place in the document, its edge of the window or scrolling.
 */
import { STANDARD_SAFE_AREA_INSETS } from '@/constants/mobile';
import { FLOATING_GROUP_ZINDEX_OFFSET, POPUP_ZINDEX } from '@/constants/runmode';
import { less, limited } from '@/core/core_elements/components/css_lengths';
import type { StyleRecord } from '@/core/core_elements/components/css_text';
import { keep_styled } from '@/core/core_elements/components/hook_styles';
import { getOverlayInsets } from '@/core/core_elements/shared/overlay_insets';
import { getSafeAreaSides } from '@/core/core_elements/shared/safe_area';
import type { ElementInstance } from '@/core/element_instance';
import type { WebHalf } from '@/lang/contracts/element_definition';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import * as sizes from '@/lang/evaluation/element_props';
import { follow_bar } from '@/web/covered_edges';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { container_hooks } from './group';

/*
 * Where a floating group stands: its margins are its distances from the edges of the window, or of what
 * holds it.
 */

type Side = 'top' | 'right' | 'bottom' | 'left';
type Offsets = Record<Side, number>;

const pixels = (instance: ElementInstance, name: string): number =>
  Number(evaluate_property(instance, name)) || 0;

/** What the bars of a phone's view cover in the editor. */
const insets_of = ({ element }: ElementInstance): Partial<Offsets> =>
  element.root_is_mobile() ? getOverlayInsets(element) : {};

/** What the device keeps free, for a group that heeds it in this way, where no bar lies there anyway. */
function safe_insets(instance: ElementInstance, behaviour: 'outer' | 'inner'): Offsets {
  // The property holds one behaviour at a time, so an inset isn't added both to the offsets
  // ('outer') and to the padding ('inner').
  const heeds = evaluate_property(instance, 'safe_area_behavior') === behaviour;
  const covered = insets_of(instance);
  const inset = (side: Side) =>
    heeds && instance.element.root_is_mobile() && !covered[side]
      ? STANDARD_SAFE_AREA_INSETS[side]
      : 0;
  return { top: inset('top'), right: inset('right'), bottom: inset('bottom'), left: inset('left') };
}

function offsets_of(instance: ElementInstance): Offsets {
  const covered = insets_of(instance);
  const safe = safe_insets(instance, 'outer');
  // With a margin of 10 and a bar that covers 44, the offset is 54: safe is 0 on a covered side.
  const offset = (side: Side) =>
    pixels(instance, `margin_${side}`) + (covered[side] ?? 0) + safe[side];
  return {
    top: offset('top'),
    right: offset('right'),
    bottom: offset('bottom'),
    left: offset('left'),
  };
}

/** In the editor a root that lays its children over one another has them within its padding. */
function padding_around(instance: ElementInstance): { left: number; right: number } | undefined {
  const root = instance.root_instance();
  if (!instance.edit_mode() || root.element.container_layout() !== 'relative') return undefined;
  const padding = (side: string) => Math.max(0, pixels(root, `padding_${side}`));
  return { left: padding('left'), right: padding('right') };
}

function width_style(instance: ElementInstance, { left, right }: Offsets): StyleRecord {
  const padding = padding_around(instance);
  const more = padding ? padding.left + padding.right : 0;
  // Percentages are made to count the root's padding as well. With paddings of 20 and 10, 50%
  // becomes calc(0.5 * calc(100% + 30px)). Other lengths, and an undefined one, pass unchanged.
  const of_page = <T extends string | undefined>(width: T) =>
    more && width?.endsWith('%')
      ? `calc(${Number.parseFloat(width) / 100} * calc(100% + ${more}px))`
      : width;
  const room = less(of_page('100%'), left + right);
  const max = of_page(sizes.max_width_css(instance));
  const min = { 'min-width': of_page(sizes.min_width_css(instance)) };
  if (sizes.is_fitting_width(instance)) {
    return { ...min, width: 'max-content', 'max-width': limited(room, max) };
  }
  // An initial width is auto, so the left and right offsets stretch the box between them until
  // max-width stops it. The editor gets that room as an explicit width.
  return { ...min, width: instance.edit_mode() ? room : 'initial', 'max-width': max };
}

function height_style(instance: ElementInstance, { top, bottom }: Offsets): StyleRecord {
  const max = sizes.max_height_css(instance);
  const min = { 'min-height': sizes.min_height_css(instance) };
  if (!sizes.is_fitting_height(instance)) return { ...min, height: 'initial', 'max-height': max };
  const room = less('100%', top + bottom);
  return {
    ...min,
    height: instance.element.root_is_mobile() ? 'max-content' : 'auto',
    'max-height': instance.run_mode() ? limited(room, max) : max,
  };
}

/**
 * The offsets set both sides, and here the one opposite the anchor gives way. A group that fits
 * its content has that offset unset; another gets an auto margin, which takes up the room that
 * max-width leaves.
 */
function across(instance: ElementInstance): StyleRecord {
  const fits = sizes.is_fitting_width(instance);
  const padding = padding_around(instance);
  const anchor: unknown = evaluate_property(instance, 'floating_reference_horizontal_resp');
  if (anchor === 'center') return { 'margin-left': 'auto', 'margin-right': 'auto' };
  if (anchor !== 'left' && anchor !== 'right') return {};
  const other = anchor === 'left' ? 'right' : 'left';
  // A left padding of 20 on the root gives a margin-left of -20, which pulls the group out over
  // it.
  return {
    ...(fits ? { [other]: 'unset' } : { [`margin-${other}`]: 'auto' }),
    ...(padding && { [`margin-${anchor}`]: -padding[anchor] }),
  };
}

const is_on_page = ({ element }: ElementInstance): boolean => element.parent()?.type() === 'Page';

function down(instance: ElementInstance, { top, bottom }: Offsets): StyleRecord {
  const fits = sizes.is_fitting_height(instance);
  const runs = instance.run_mode();
  switch (evaluate_property(instance, 'floating_reference')) {
    case 'top':
      return fits ? { bottom: 'unset' } : {};
    case 'bottom':
      if (fits) return { top: 'unset' };
      if (!is_on_page(instance)) return { 'margin-top': 'auto' };
      // Without top, an automatic height would shrink to the content, so it is spelled out:
      // offsets of 10 and 20 leave 100vh less 30.
      return { top: 'unset', height: less(runs ? '100vh' : '100%', top + bottom) };
    case 'both':
      return {
        ...(is_on_page(instance) && { 'margin-top': 'auto', 'margin-bottom': 'auto' }),
        ...(runs && { 'overflow-y': 'auto' }),
      };
    default:
      return { bottom: 'unset' };
  }
}

function layer({ element }: ElementInstance): number {
  if (element.get_static_property('float_zindex') === 'back') return 0;
  // Stays below POPUP_ZINDEX as long as the element's own z-index is no greater than
  // FLOATING_GROUP_ZINDEX_OFFSET.
  return POPUP_ZINDEX - 1 - FLOATING_GROUP_ZINDEX_OFFSET + (element.get_zindex() ?? 0);
}

export function floating_style(instance: ElementInstance): StyleRecord {
  const offsets = offsets_of(instance);
  const stays =
    instance.run_mode() &&
    is_on_page(instance) &&
    evaluate_property(instance, 'floating_reference') !== 'none';
  // The order counts, as later entries win: across and down unset sides that the offsets have set,
  // and down may also replace the height from height_style.
  return {
    ...offsets,
    ...width_style(instance, offsets),
    ...height_style(instance, offsets),
    ...across(instance),
    position: stays ? 'fixed' : 'absolute',
    ...down(instance, offsets),
    'z-index': layer(instance),
  };
}

/** Its content keeps out of what the device keeps free, where its margins don't do so already. */
export function inner_safe_area(instance: ElementInstance): StyleRecord {
  const safe = safe_insets(instance, 'inner');
  const sides = getSafeAreaSides(instance).filter((side) => safe[side]);
  return Object.fromEntries(
    sides.map((side) => {
      // With 40 to keep free and a margin of 15, 25 are uncovered, and a padding of 10 becomes 35.
      // A margin of 40 or more leaves the padding as it is.
      const uncovered = Math.max(0, safe[side] - pixels(instance, `margin_${side}`));
      return [`padding-${side}`, pixels(instance, `padding_${side}`) + uncovered];
    }),
  );
}

/** Whoever goes through a page by keys, or has it read to him, begins with its head. */
export function stand_first(instance: WebElementInstance): void {
  if (!instance.run_mode() || evaluate_property(instance, 'floating_reference') !== 'top') return;
  const page = document.querySelector('.main-page');
  // The group's own node if it hangs in the body, or else the body's child around it. For a group
  // inside the page that is the page itself, and nothing is moved.
  const box = instance.drawn_node?.[0]?.closest('body > *');
  if (page && box && page.parentElement === document.body && page !== box) page.before(box);
}

/** Where it stays in the window, and lies over the page. */
export function cover_edge(instance: WebElementInstance): void {
  const edge: unknown = evaluate_property(instance, 'floating_reference');
  // A group sent to the back has layer 0, and so doesn't count as lying over the page.
  const lies_over = instance.run_mode() && is_on_page(instance) && layer(instance) > 0;
  if (lies_over && (edge === 'top' || edge === 'bottom')) follow_bar(instance, edge);
}

/** Moves the group by a share of what the page scrolls. */
export function follow_parallax(instance: WebElementInstance): void {
  const share: unknown = instance.get_static_property('parallax');
  if (!instance.run_mode() || typeof share !== 'number' || share === 1) return;
  let frame = 0;
  const move = () => {
    // Several scroll events before the next frame lead to a single write.
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() => {
      // A share of 0.25 at a scroll of 200 moves the group down by 150 pixels.
      instance.drawn_node?.css('transform', `translate3d(0, ${(1 - share) * scrollY}px, 0)`);
    });
  };
  addEventListener('scroll', move, { passive: true });
  // The listener is on the window and would outlive the group, and a frame already requested would
  // still run.
  instance.on_destroy(() => {
    cancelAnimationFrame(frame);
    removeEventListener('scroll', move);
  });
}

/** How it is drawn without its component: in the same place. */
export const floating_group_hooks: WebHalf = {
  ...container_hooks,

  position_canvas(canvas, instance) {
    instance.wait_for_visible_lite(() => keep_styled(instance, canvas, floating_style));
    canvas.addClass('floating-group');
    if (instance.attach_to_body()) {
      canvas.appendTo(document.body);
      instance.on_destroy(() => void canvas.remove());
    } else instance.container?.get_canvas()?.append(canvas);
    // Needs the node in the document: before that, closest() finds no child of the body around it.
    stand_first(instance);
    cover_edge(instance);
    follow_parallax(instance);
  },
};
