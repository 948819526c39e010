import { Box } from '@/u/shared/async/autorun';
import { load_once } from './load_once';

type Library = typeof import('inputmask')['default'];

/** Whatever has formatted a text without it does so again once it is there. */
const library = Box<Library | undefined>(undefined);
let is_asked_for = false;

/** How a page writes values in their formats, also those without a field. */
export function set_mask_formatter(): void {
  globalThis.input_mask_formatter = {
    format: (text, mask) => library.get()?.format(text, mask) ?? text,
    isValid: (text, mask) => library.get()?.isValid(text, mask) ?? true,
  };
}

const load = load_once(() => import('inputmask').then((module) => module.default));

/** Reactive: nothing until it has loaded, which the first call begins. */
export function use_masks(): Library | undefined {
  if (!is_asked_for) {
    is_asked_for = true;
    void load().then((loaded) => library.set(loaded));
  }
  return library.get();
}
