/** @jsxImportSource solid-js */
import { createEffect, type JSX } from 'solid-js';
import { render, style } from 'solid-js/web';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { follow } from './autorun_hooks';
import { BehindPage, backdrop_style, createBackdropPicture, read_backdrop } from './PageBackdrop';
import { written } from './properties';

type Style = JSX.CSSProperties;
/** Writes what has changed since the last style, and gives what it will be told as such. */
const restyle = style as unknown as (node: HTMLElement, next: Style, last?: Style) => Style;

interface Properties {
  instance: WebElementInstance;
  target: HTMLElement;
}

function DrawnBackdrop({ instance, target }: Properties): JSX.Element {
  const backdrop = follow(() => read_backdrop(instance), {});
  const fill = follow(() => written(backdrop_style(instance)), {});
  const props = {
    instance,
    get backdropBackgroundData() {
      return backdrop();
    },
  };
  const picture = createBackdropPicture(props);
  createEffect<Style | undefined>((last) => restyle(target, { ...fill(), ...picture() }, last));
  return instance.run_mode() && <BehindPage {...props} />;
}

/** Gives a node what lies behind a page that no component draws. */
export function drawBackdrop(instance: WebElementInstance, target: HTMLElement): void {
  const draw = () => <DrawnBackdrop instance={instance} target={target} />;
  // All that it draws by itself stands in the body.
  instance.on_destroy(render(draw, document.createElement('div')));
}
