/** @jsxImportSource solid-js */
import { createSignal } from 'solid-js';
import { editor_lib } from '@/editor/host';
import type { Root } from '@/lang/elements/Root';
import { make } from './add.ts';
import { check_all } from './check_again.ts';
import { go_back, publish } from './publish.ts';

/** What fails on a page that nobody has open, its author hears of at the latest when he publishes it. */
export function Publishing(props: { roots(): Root[] }) {
  const [state, set_state] = createSignal('');
  const start = (work: Promise<void>, done: string) => {
    set_state('…');
    work.then(
      () => set_state(done),
      (error) => set_state(`Not ${done.toLowerCase()}: ${error}`),
    );
  };
  return (
    <>
      <button
        type="button"
        onClick={() => {
          start(
            publish().then(() => make(() => void check_all(props.roots()))),
            'Published',
          );
        }}
      >
        Publish
      </button>
      <button
        type="button"
        onClick={() =>
          editor_lib().ask(
            'All that nobody has published yet goes, also what colleagues did.',
            () => start(go_back(), 'As published'),
          )
        }
      >
        Back to what is published
      </button>
      <output aria-label="Publishing">{state()}</output>
    </>
  );
}
