import type { ElementInstance } from '@/core/element_instance';
import type { PropertyApplication } from '@/core/property_applications/PropertyApplication';
import type { ElementDefinition, WebHalf } from '@/lang/contracts/element_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import type { CustomDefinition } from '@/lang/elements/CustomDefinition';

/**
 * What a property application may do with the nodes that it styles: jQuery's, or those that only record
 * their style. So it sets styles and classes and looks for nodes below, but never measures.
 */
export interface Canvas {
  css(name: string, value: string | number): unknown;
  css(styles: Record<string, string | number | undefined>): unknown;
  data(name: string, value?: unknown): unknown;
  find(selector: string): Canvas;
  addClass(names: string): unknown;
  removeClass(names: string): unknown;
  attr(name: string, value: string | null): unknown;
}

export type PropertyValues = Record<string, AuthorValue> & { _first_time?: boolean };

/** Writes the values of an application's fields into the nodes. One that is applied once gets none. */
export type ApplyDirectly = (
  values: PropertyValues,
  canvas: Canvas,
  instance?: ElementInstance,
  application?: PropertyApplication,
) => void;

/** What web pages add to the element types. A phone adds nothing. */
export interface WebLayer {
  /** The web hooks and the component of a type, by its `plugin_name`. */
  half(type: string): WebHalf | undefined;
  /** Adds to the hooks of a type, in place, what every type does there. */
  complete?(definition: ElementDefinition): void;
  /** The same for the type that a reusable element makes of a built-in one. */
  reusable_half?(definition: CustomDefinition, base: ElementDefinition): WebHalf;
  /** What each property application writes, by its `class_name`. */
  applications?: Readonly<Record<string, ApplyDirectly>>;
}

let layer: WebLayer | undefined;

/** Counts for types that are built later, so a page's start calls it before any type is asked for. */
export function set_web_layer(given: WebLayer): void {
  layer = given;
}

export const web_half = (type: string): WebHalf | undefined => layer?.half(type);

/** Where there is a web layer, every instance is that of a web page. */
export const web_half_of_reusable = (definition: CustomDefinition, base: ElementDefinition) =>
  layer?.reusable_half?.(definition, base) as ElementDefinition | undefined;

export const complete_for_web = (definition: ElementDefinition): void =>
  layer?.complete?.(definition);

/** Most applications tell how an element is laid out, which is styled in one place for all. */
export const writes_styles = ({ class_name }: PropertyApplication): boolean =>
  !!layer?.applications && Object.hasOwn(layer.applications, class_name);

export function apply_directly(
  application: PropertyApplication,
  values: PropertyValues,
  canvas: Canvas,
  instance?: ElementInstance,
): void {
  if (instance && application.condition && !application.condition(instance)) return;
  layer?.applications?.[application.class_name]?.(values, canvas, instance, application);
}
