/** @jsxImportSource solid-js */
import { type Component, createSignal, getOwner, onCleanup } from 'solid-js';
import { render } from 'solid-js/web';
import type { CreationCallback } from './dropdown_contents';
import type { MountNewTypeDialog } from './dropdown_sets';

export interface NewTypeDialogProps {
  isShown: boolean;
  close(): void;
  onCreated: CreationCallback;
}

/** For `registerNewTypeDialog`. The dialog goes when what it was opened from is taken off the page. */
export const new_type_dialog =
  (Dialog: Component<NewTypeDialogProps>): MountNewTypeDialog =>
  (on_removed) => {
    const [is_shown, set_shown] = createSignal(false);
    // Holds the callback of the latest `show`; until then a function that does nothing, so
    // `onCreated` can be called at any time.
    const [on_created, set_on_created] = createSignal<CreationCallback>(() => {});
    const remove = render(
      () => <Dialog isShown={is_shown()} close={() => set_shown(false)} onCreated={on_created()} />,
      document.body,
    );
    // Cleanup needs a Solid owner. Without one, the dialog stays in the body and `on_removed` is
    // not called.
    if (getOwner()) {
      onCleanup(() => {
        remove();
        on_removed();
      });
    }
    return {
      show(callback) {
        // A Solid setter calls a function it is given and keeps the result, so the callback is
        // wrapped in another function.
        set_on_created(() => callback);
        set_shown(true);
      },
    };
  };
