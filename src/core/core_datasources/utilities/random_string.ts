import { SLOW_RANDOM_LENGTH } from '@/constants/core';
import type { EvalContext } from '@/lang/contracts/context';
import type { AuthorValue } from '@/lang/contracts/values';
import * as logger from '@/logger';
import { fill_with_random } from '@/platform/random_bytes';
import { OwnerError } from '@/u/shared/errors';

/** In this order the app's server has them too: it must draw the same text from the same seed. */
const alphabets = {
  letters: 'ASDFGHJKLZXCVBNMQWERTYUIOP',
  non_cap: 'qwertyuiopasdfghjklzxcvbnm',
  numbers: '1234567890',
  special_chars: '{}[];:/<>?_+~!@#',
};

/** Of a hundred times as many, whoever makes them runs out of memory. */
const LONGEST = 1_000_000;

/** A text of `length` characters from the chosen alphabets. */
export function random_string(properties: Record<string, AuthorValue>, context: EvalContext) {
  const characters = Object.entries(alphabets)
    .map(([name, alphabet]) => (properties[name] ? alphabet : ''))
    .join('');
  const length = Math.abs(properties.length);
  if (length === Number.POSITIVE_INFINITY) return '';
  if (length > SLOW_RANDOM_LENGTH) {
    logger.owner_warn('Probably slow random generation', {
      display:
        'Generating a random string > 100,000 characters can slow down workflows and time out, consider using a smaller random string',
    });
  }
  if (length > LONGEST) {
    throw new OwnerError('Too long a random text', {
      display: `A random string can have ${LONGEST.toLocaleString('en')} characters at most`,
    });
  }
  const { random_generator } = context;
  // A run's generator is drawn from also in vain, or the numbers after would differ from the server's.
  if (!random_generator && !characters) return '';
  const draw = random_generator
    ? (below: number): number => random_generator.random(0, below)
    : secure_draw();
  let text = '';
  for (let made = 0; made < length; made++) text += characters.charAt(draw(characters.length));
  return text;
}

const BYTE_VALUES = 256;

/** Draws whole numbers from 0 to below a limit of at most 256, each equally likely. */
function secure_draw(): (below: number) => number {
  const bytes = new Uint8Array(1024);
  let used = bytes.length;
  return (below) => {
    // Higher bytes would favour the first numbers.
    const usable = BYTE_VALUES - (BYTE_VALUES % below);
    for (;;) {
      if (used === bytes.length) {
        fill_with_random(bytes);
        used = 0;
      }
      const byte = bytes[used++] as number;
      if (byte < usable) return byte % below;
    }
  };
}
