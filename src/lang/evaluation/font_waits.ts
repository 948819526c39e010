import * as logger from '@/logger';
import { ensure_ready, type Key, MakeKey } from '@/u/shared/async/k_async';
import { on_client } from '@/u/shared/run_environment';
import { active_key, fontface_key, fontface_keys, substitute_font_token } from '@/webfonts';
import type { Instance } from './instance';

/** Milliseconds after which a text shows without its font. */
const PATIENCE = 3000;

type FaceReader = (instance: Instance) => string;
let get_font_face: FaceReader = () => '';

/** Reading a face evaluates properties, and evaluating a text waits for its face. */
export function register_face_reader(reader: FaceReader): void {
  get_font_face = reader;
}

/** Holds a text back until it can be measured in its own font. */
export function wait_for_fonts(instance: Instance): void {
  if (!on_client()) return;
  ensure_ready(active_key);
  ensure_ready(globalThis.wait_for_individual_fonts ? face_key(instance) : fontface_key);
}

function face_key(instance: Instance): Key {
  const face = substitute_font_token(get_font_face(instance));
  fontface_keys[face] ??= make_face_key(face);
  return fontface_keys[face];
}

function make_face_key(font_face: string): Key {
  const key = MakeKey(null, `webfont.fontface_key_${font_face}`);
  setTimeout(() => {
    if (key.is_turned()) return;
    logger.warn('fontface key never properly turned', { font_face });
    key.turn();
  }, PATIENCE);
  return key;
}
