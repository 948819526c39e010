import { FONT_FAMILY_VERSION } from '@/constants/elements';
import type { AuthorValue } from '@/lang/contracts/values';
import * as logger from '@/logger';
import { ensure_ready, type Key, MakeKey } from '@/u/shared/async/k_async';
import { on_client } from '@/u/shared/run_environment';
import {
  active_key,
  fontface_key,
  fontface_keys,
  substitute_font_token,
  to_font_face,
} from '@/webfonts';
import type { Instance } from './instance';

/** Milliseconds after which a text shows without its font. */
const PATIENCE = 3000;

/** How whoever evaluates a text's properties reads those that tell its font. */
export type ReadProperty = (instance: Instance, name: string) => AuthorValue;

/** The font of the instance as one text, family and weight; empty when it has none. */
export function font_face_of(instance: Instance, read: ReadProperty): string {
  const evaluate = (name: string) => read(instance, name) ?? '';
  if (instance.element.element_version(true) < FONT_FAMILY_VERSION) return evaluate('font_face');
  return to_font_face(evaluate('font_family'), evaluate('font_weight')) ?? '';
}

/** Holds a text back until it can be measured in its own font. */
export function wait_for_fonts(instance: Instance, read: ReadProperty): void {
  if (!on_client()) return;
  ensure_ready(active_key);
  ensure_ready(globalThis.wait_for_individual_fonts ? face_key(instance, read) : fontface_key);
}

function face_key(instance: Instance, read: ReadProperty): Key {
  const face = substitute_font_token(font_face_of(instance, read));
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
