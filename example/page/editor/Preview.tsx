/** @jsxImportSource solid-js */
import { createEffect, createMemo, on, onCleanup, Show, untrack } from 'solid-js';
import { createWatcher } from '@/core/core_elements/components/autorun_hooks';
import type { Root } from '@/lang/elements/Root';
import { Canvas, make_instance } from '../canvas.tsx';
import { draw, drawn } from './drawn.ts';
import { placed } from './placed.ts';

/** Milliseconds: what changes together is drawn together. */
const GATHERING_TIME = 50;

/** The page as it is made. What comes or goes has it drawn anew. */
export function Preview(props: { root: Root }) {
  const elements = createWatcher(placed, { inputs: [() => props.root] });
  // Joined into one text, so that equal ids in equal order count as no change. An element that is
  // only edited doesn't have the page drawn anew.
  const ids = createMemo(() =>
    elements()
      ?.map(({ id }) => id)
      .join(),
  );
  createEffect(
    on(ids, (known) => {
      // Nothing is known yet. A root without elements gives an empty text instead, and is drawn.
      if (known === undefined) return;
      const timer = setTimeout(() => {
        untrack(drawn)?.destroy();
        draw(make_instance(props.root, 'edit'));
      }, GATHERING_TIME);
      // Runs before the effect does again: with changes at 0 and 30 ms the first timer is dropped,
      // and the page is drawn once, at about 80 ms.
      onCleanup(() => clearTimeout(timer));
    }),
  );
  // What is drawn is held outside this component, so it has to be taken away when the preview
  // goes.
  onCleanup(() => {
    untrack(drawn)?.destroy();
    draw(undefined);
  });
  return (
    <section aria-label="Canvas">
      <Show when={drawn()} keyed>
        {(instance) => <Canvas instance={instance} />}
      </Show>
    </section>
  );
}
