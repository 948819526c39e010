/** @jsxImportSource solid-js */
import { createMemo, createSignal, For, Show } from 'solid-js';
import { createWatcher } from '@/core/core_elements/components/autorun_hooks';
import { typed } from './Panel.tsx';
import { type Installed, install, installed_plugins, problem_of, remove } from './plugins.ts';

/** A text that is no plugin waits for its author, who is told why. */
function checked(save: (text: string) => void) {
  // Undefined means that the last text was accepted. Each call of `checked` has its own signal, so
  // a message appears only beside the text it is about.
  const [problem, set_problem] = createSignal<string>();
  const take = (text: string) => {
    // The answer is set first and read back below: it decides both whether the text is saved and
    // what `typed` is told.
    set_problem(problem_of(text));
    if (!problem()) save(text);
    return !problem();
  };
  const Problem = () => (
    <Show when={problem()}>
      <p role="alert">{problem()}</p>
    </Show>
  );
  return { take, Problem };
}

/**
 * Hands the installed plugin to `install` along with the new text, which the field for another
 * plugin does not.
 */
function PluginText(props: { plugin: Installed }) {
  const { take, Problem } = checked((text) => install(text, props.plugin));
  return (
    <details>
      <summary>
        {props.plugin.name} {props.plugin.version}
      </summary>
      <textarea
        aria-label={`${props.plugin.name} as text`}
        rows={12}
        ref={typed(() => props.plugin.text, take)}
      />
      <Problem />
      <button type="button" onClick={() => remove(props.plugin)}>
        Remove {props.plugin.name}
      </button>
    </details>
  );
}

/** What the author has installed, with its code, and a place for another one. */
export function Plugins() {
  const plugins = createWatcher(installed_plugins, { fallback: [] });
  // Rows go by id, so a plugin whose text or version changes keeps its row, and with it an open
  // text that somebody is editing.
  const ids = createMemo(() => plugins().map(({ id }) => id));
  const { take, Problem } = checked((text) => install(text));
  return (
    <section aria-label="Plugins">
      <For each={ids()}>
        {(id) => (
          <Show when={plugins().find((one) => one.id === id)}>
            {(plugin) => <PluginText plugin={plugin()} />}
          </Show>
        )}
      </For>
      <textarea
        aria-label="New plugin"
        placeholder="The definition of another plugin"
        rows={6}
        onChange={({ currentTarget }) => {
          // A refused text stays to be corrected, an accepted one makes room for the next.
          if (take(currentTarget.value)) currentTarget.value = '';
        }}
      />
      <Problem />
    </section>
  );
}
