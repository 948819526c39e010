/** Draws components in unit tests that begin with the comment "@vitest-environment happy-dom". */
import { act, type ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { wait_for_updates } from '../src/u/shared/async/autorun.ts';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

export async function draw(node: ReactNode) {
  const place = document.createElement('div');
  const root = createRoot(place);
  const redraw = (next: ReactNode) => act(async () => root.render(next));
  await redraw(node);
  return {
    place,
    text: () => place.textContent,
    html: () => place.innerHTML,
    redraw,
    remove: () => act(async () => root.unmount()),
  };
}

/** Lets what has changed reach the components. */
export const settle = () => act(() => new Promise<void>((resolve) => wait_for_updates(resolve)));
