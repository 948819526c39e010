/** @jsxImportSource solid-js */
import { createSignal } from 'solid-js';
import type { Root } from '@/lang/elements/Root';
import { make } from './add.ts';
import { check_again } from './check_again.ts';
import { publish } from './publish.ts';

/** What fails on a page that nobody has open, its author hears of at the latest when he publishes it. */
export function Publishing(props: { roots(): Root[] }) {
  const [state, set_state] = createSignal('');
  const start = async () => {
    set_state('Publishing…');
    make(() => props.roots().forEach(check_again));
    await publish().then(
      () => set_state('Published'),
      (error) => set_state(`Not published: ${error}`),
    );
  };
  return (
    <>
      <button type="button" onClick={start}>
        Publish
      </button>
      <output aria-label="Publishing">{state()}</output>
    </>
  );
}
