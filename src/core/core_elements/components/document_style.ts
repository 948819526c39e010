import { createEffect, type JSX, onCleanup } from 'solid-js';

type GetStyle = () => JSX.CSSProperties | undefined;

/** What stands around a page outlives it, and so loses what the page wrote there. */
export function followDocumentStyle({ style }: HTMLElement, get_style: GetStyle): void {
  createEffect(() => {
    const written = Object.entries(get_style() ?? {});
    for (const [name, value] of written) style.setProperty(name, `${value}`);
    onCleanup(() => {
      for (const [name] of written) style.removeProperty(name);
    });
  });
}
