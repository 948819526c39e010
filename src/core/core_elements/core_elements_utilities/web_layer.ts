import type { ElementDefinition } from '@/lang/contracts/element_definition';

/** What web pages add to the element types. A phone adds nothing. */
export interface WebLayer {
  /** The web hooks and the component of a type, by its `plugin_name`. */
  half(type: string): Partial<ElementDefinition> | undefined;
  /** Adds, in place, what every type has there. The definition is complete otherwise. */
  complete(definition: ElementDefinition): void;
}

let layer: WebLayer | undefined;

/** Counts for types that are built later, so a page's start calls it before any type is asked for. */
export function set_web_layer(given: WebLayer): void {
  layer = given;
}

export const web_half = (type: string): Partial<ElementDefinition> | undefined => layer?.half(type);

export const complete_for_web = (definition: ElementDefinition): void =>
  layer?.complete(definition);
