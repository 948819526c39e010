import { OwnerError } from '@/u/shared/errors';
import { without_modifiers } from './pattern_modifiers';

export const find_matches = (text: string, pattern: string): string[] =>
  text.match(compile(pattern)) ?? [];

/** In the replacement, "$&" and "$1" stand for the match and its groups. */
export const replace_matches = (text: string, pattern: string, replacement: string): string =>
  text.replace(compile(pattern), replacement);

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
