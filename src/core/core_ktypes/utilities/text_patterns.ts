import { or_throw } from '@/lib';
import { OwnerError } from '@/u/shared/errors';
import { without_modifiers } from './pattern_modifiers';

export const find_matches = (text: string, pattern: string): string[] =>
  look_for(pattern, text, (known) => text.match(known) ?? []);

/** In the replacement, "$&" and "$1" stand for the match and its groups. */
export const replace_matches = (text: string, pattern: string, replacement: string): string =>
  look_for(pattern, text, (known) => text.replace(known, replacement));

function look_for<T>(pattern: string, text: string, look: (known: RegExp) => T): T {
  const known = compile(pattern);
  const { look_in_time = (_text, _pattern, fn) => fn() } = or_throw();
  return look_in_time(text, known, () => look(known));
}

/** A faulty pattern is the author's: the owner is shown what is wrong with it. */
function compile(pattern: string): RegExp {
  try {
    return read(pattern);
  } catch (failure) {
    throw new OwnerError('Bad regex format', {
      display: `Bad Regex format: ${(failure as Error).message}`,
    });
  }
}

const MODIFIERS = /\(\?[ims-]+:/;

function read(pattern: string): RegExp {
  try {
    return new RegExp(pattern, 'g');
  } catch (failure) {
    if (!MODIFIERS.test(pattern)) throw failure;
    return new RegExp(without_modifiers(pattern), 'g');
  }
}
