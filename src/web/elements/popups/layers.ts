import { or_throw } from '@/lib';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';

/** The popups that are open, newest first. */
const layers: WebElementInstance[] = [];

/** Since the version after this one, popups lie above each other in the order in which they are shown. */
const LAST_WITH_ONE_LAYER = 18;

export const get_top_layer = (): WebElementInstance | undefined => layers[0];
export const get_previous_layer = (): WebElementInstance | undefined => layers[1];

export const height_of_layer = (instance: WebElementInstance): number =>
  instance.state('popup_zindex') ?? 0;

export function add_layer(instance: WebElementInstance): void {
  const top = get_top_layer();
  const counts = !!top && or_throw().kestro_version() > LAST_WITH_ONE_LAYER;
  instance.state('popup_zindex', counts ? height_of_layer(top) + 1 : 0);
  layers.unshift(instance);
}

export function remove_layer(instance: WebElementInstance): WebElementInstance | undefined {
  const name = instance.toUniqueString();
  const at = layers.findIndex((layer) => layer.toUniqueString() === name);
  return at < 0 ? undefined : layers.splice(at, 1)[0];
}

/** The popup on top decides whether the page behind it scrolls. */
export function set_body_overflow(): string {
  const overflow: string = get_top_layer()?.state('body_positioning') ?? 'auto';
  document.body.style.overflow = overflow;
  return overflow;
}
