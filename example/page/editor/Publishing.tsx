/** @jsxImportSource solid-js */
import { createSignal } from 'solid-js';
import { publish } from './publish.ts';

export function Publishing() {
  const [state, set_state] = createSignal('');
  const start = async () => {
    set_state('Publishing…');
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
