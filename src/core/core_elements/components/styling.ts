/*
 * Turns what an element says about its look into lists of ComponentStyle. Property applications
 * are run on a recording canvas to get their CSS, and transitions, cursor, visibility and position
 * each add styles of their own. Lists are chosen once per element, while the functions inside them
 * read the single instance. placedStyling joins basicStyling with the position, which comes last
 * and so wins.
 */
import { AT_ROOT } from '@/constants/stylesheet';
import type { ElementInstance } from '@/core/element_instance';
import type { PropertyApplication } from '@/core/property_applications/PropertyApplication';
import {
  default_color_tokens_to_property,
  user_color_tokens_to_property,
} from '@/lang/color_tokens';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { default_font_tokens_to_property, user_font_tokens_to_property } from '@/lang/font_tokens';
import { or_throw } from '@/lib';
import { error } from '@/logger';
import { apply_directly, writes_styles } from '../core_elements_utilities/web_layer';
import { type StyleRecord, with_dashes } from './css_text';
import { layoutStyling } from './layout_styling';
import { withMockCanvas } from './mock_canvas';
import { ComponentStyle } from './properties';
import { get_transition_styling, transition_style, transition_text } from './transitions';

/*
 * The styles that most element types share. Components list them, in the order in which later ones
 * win.
 */

const is_edited = () => !!or_throw().is_edit_mode();

/**
 * Hiding this way keeps the element's room; giving that up is left to the display style in
 * positioningStyle.
 */
export const visibilityStyles: readonly ComponentStyle[] = [
  new ComponentStyle(
    (instance) => {
      // An element that is no longer visible stays shown while its own animation runs, or it would
      // vanish before the end.
      const shows =
        instance.is_visible_me() || (instance.is_animating() && instance._is_animating_me);
      return shows ? {} : { visibility: 'hidden' };
    },
    { alwaysDynamic: true, noWaitVisible: true },
  ),
];

const applications_of = (element: GenericElement): PropertyApplication[] =>
  element.get_property_applications();

/** The properties of the element that an application needs, as it needs them at the first time. */
function values_for(application: PropertyApplication, instance: ElementInstance) {
  const names = [
    ...application.uses_properties,
    ...(instance.element.E.additional_uses_properties ?? []),
  ];
  return Object.fromEntries(names.map((name) => [name, evaluate_property(instance, name)]));
}

/**
 * MockCanvas answers find() with itself, so the application's writes are recorded as if made on
 * the selected node. Only the style is taken from it; class names are dropped.
 */
export function createPropertyApplication(application: PropertyApplication): ComponentStyle[] {
  const { sel_fn, apply_once } = application;
  const get_style = (instance: ElementInstance) => {
    // Each run starts from an empty canvas, so _first_time is true every time: a partial update
    // would lose the rest of the style. Those that apply once get no values at all.
    const values = apply_once ? {} : { ...values_for(application, instance), _first_time: true };
    return withMockCanvas((canvas) => apply_directly(application, values, canvas, instance)).style;
  };
  // The leading space makes it a descendant selector: "input" becomes " input", a node below the
  // element.
  return [new ComponentStyle(get_style, { selector: sel_fn ? ` ${sel_fn}` : undefined })];
}

/**
 * The counterpart of applications_to_node: an application that writes styles goes one way or the
 * other by its no_solid_support, never both.
 */
export const propertyApplicationStyles = (element: GenericElement): ComponentStyle[] =>
  applications_of(element)
    .filter((application) => !application.no_solid_support && writes_styles(application))
    .flatMap(createPropertyApplication);

/** How values move when they change. In the editor they jump. */
export function transitionStyles(element: GenericElement): ComponentStyle[] {
  if (is_edited() || !element.has_transitions()) return [];
  // The empty selector means the element's own node. It is there from the start so that
  // transition_properties count even without any application.
  const by_selector = new Map<string, PropertyApplication[]>([['', []]]);
  for (const application of applications_of(element)) {
    const selector: unknown = application.sel_fn ?? '';
    if (typeof selector !== 'string') {
      const { class_name } = application;
      error('Property applications no longer support functions as selectors', { class_name });
      continue;
    }
    // Grouped because a later transition declaration on the same node replaces an earlier one, so
    // all texts for a node must end up in one style.
    by_selector.set(selector, [...(by_selector.get(selector) ?? []), application]);
  }
  return [...by_selector].flatMap(([selector, applications]) => {
    const texts = applications.map((one) => get_transition_styling(one, element));
    if (!selector) texts.push(transition_text(element, element.E.transition_properties ?? {}));
    if (!texts.some(Boolean)) return [];
    const style = transition_style(texts);
    // The style is worked out here once, and the function hands the same object to all instances.
    const options = { selector: selector ? ` ${selector}` : undefined, noWaitVisible: true };
    return [new ComponentStyle(() => style, options)];
  });
}

/**
 * Whether there is a click workflow is settled when the list is built; only the choice between the
 * two cursors is made per instance.
 */
export function clickabilityStyles(element: GenericElement): ComponentStyle[] {
  if (is_edited() || !element.E.change_cursor_style_if_clickable) return [];
  if (!element.get_related_workflows('ButtonClicked').to_array().length) return [];
  return [
    new ComponentStyle((instance) => ({
      cursor: evaluate_property(instance, 'button_disabled') ? 'default' : 'pointer',
    })),
  ];
}

/**
 * The cursor comes after the applications, so it wins over one that they set.
 */
export const basicStyling = (element: GenericElement): ComponentStyle[] => [
  ...visibilityStyles,
  ...propertyApplicationStyles(element),
  ...transitionStyles(element),
  ...clickabilityStyles(element),
];

const in_safari = () => {
  const { userAgent } = globalThis.navigator ?? {};
  // Chrome and Chromium name Safari in their user agent too, hence the second test. Without a
  // navigator the text tested is "undefined", which gives false.
  return /Safari/.test(userAgent) && !/Chrom/.test(userAgent);
};

/**
 * Safari takes the first height of an element whose content lies in a box of its own for its real one.
 * So it is laid out once without a height.
 */
function without_height_at_first(instance: ElementInstance, style: StyleRecord): StyleRecord {
  if (!instance.run_mode() || !in_safari() || instance.state('flickered')) return style;
  // Put off until this computation is over, because it reads the same state. With the state set,
  // the next run returns the style with its real height.
  queueMicrotask(() => instance.state('flickered', true));
  return { ...style, height: '0px' };
}

/** Places the element within its parent. */
export const positioningStyle = (alwaysDynamic = false): ComponentStyle[] => [
  new ComponentStyle(
    (instance) => {
      const style = with_dashes(layoutStyling(instance));
      // Only the always dynamic form may begin at 0px: computeCache never marks it as static, so
      // the passing height isn't taken for a fixed one.
      return alwaysDynamic ? without_height_at_first(instance, style) : style;
    },
    { outerPositioning: true, noWaitVisible: true, alwaysDynamic },
  ),
  new ComponentStyle((instance) => ({ 'z-index': instance.element.get_zindex() }), {
    outerPositioning: true,
    noWaitVisible: true,
  }),
  new ComponentStyle(
    (instance) =>
      instance.element.collapse_when_hidden() && instance.should_collapse()
        ? { display: 'none' }
        : {},
    { outerPositioning: true, noWaitVisible: true, alwaysDynamic: true, notInStylesheet: true },
  ),
];

/**
 * An element with children in an extra wrapper is the case that needs the detour for Safari, so
 * its position is made always dynamic.
 */
export const placedStyling = (element: GenericElement): ComponentStyle[] => [
  ...basicStyling(element),
  ...positioningStyle(element.can_have_children() && element.should_add_extra_wrapper()),
];

/** The variables by which styles name the app's fonts and colours. */
export const tokenStyling = (): ComponentStyle =>
  new ComponentStyle(
    () => ({
      ...default_font_tokens_to_property(),
      ...user_font_tokens_to_property(),
      ...default_color_tokens_to_property(),
      ...user_color_tokens_to_property(),
    }),
    { selector: AT_ROOT, noWaitVisible: true },
  );
