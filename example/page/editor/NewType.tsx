/** @jsxImportSource solid-js */
import { createSignal } from 'solid-js';
import { customTypeAccelerator } from '@/editor/dropdown_sets';
import type { NewTypeDialogProps } from '@/editor/new_type_dialog';
import { add_type } from './add.ts';

export function NewType(props: NewTypeDialogProps) {
  const [name, set_name] = createSignal('');
  const create = () => {
    add_type(name());
    props.close();
    props.onCreated(true, name());
  };
  return (
    <dialog open={props.isShown}>
      <input aria-label="Name" onInput={(event) => set_name(event.currentTarget.value)} />
      <button type="button" onClick={create}>
        Create
      </button>
    </dialog>
  );
}

/** Offers to make a data type, and names what was made. */
export function NewTypeButton() {
  // The accelerator calls back with two values, of which only the name is kept, for the output
  // beside the button.
  const accelerator = customTypeAccelerator();
  const [made, set_made] = createSignal('');
  return (
    <>
      <button type="button" onClick={() => accelerator.onClick((_, name) => set_made(name))}>
        {accelerator.display}
      </button>
      <output aria-label="New type">{made()}</output>
    </>
  );
}
