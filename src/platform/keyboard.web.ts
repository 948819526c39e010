import { Fragment, useEffect } from 'react';
import { type HostInstance, TextInput } from 'react-native';
import type { KeyboardMove } from './keyboard';
import { stand_ins } from './stand_ins';

export const KeyboardProvider = Fragment;

/** On phones the keyboard takes its room from the part of the page that is seen. */
function watch_keyboard(hear: (move: KeyboardMove) => void): () => void {
  const seen = window.visualViewport;
  let height = 0;
  const measure = () => {
    const covered = seen && seen.scale === 1 ? Math.round(window.innerHeight - seen.height) : 0;
    if (covered === height) return;
    height = covered;
    hear({ height, duration: 0 });
  };
  seen?.addEventListener('resize', measure);
  // It may have come up while nobody followed it.
  measure();
  return () => seen?.removeEventListener('resize', measure);
}

const device = stand_ins({ watch_keyboard });

export function useKeyboardMoves(hear: (move: KeyboardMove) => void): void {
  useEffect(() => device.watch_keyboard(hear), [hear]);
}

type FocusedField = () => HostInstance | null;
const fields = TextInput.State as unknown as Record<
  'currentlyFocusedField' | 'currentlyFocusedInput',
  FocusedField
>;
// The name on phones, by which the fields in sheets ask.
fields.currentlyFocusedInput = fields.currentlyFocusedField;

export const focused_field = (): HostInstance | undefined =>
  fields.currentlyFocusedInput() ?? undefined;
