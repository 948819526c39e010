import type { ZxcvbnFactory } from '@zxcvbn-ts/core';

let meter: Promise<ZxcvbnFactory> | undefined;

/** From 0, for what anybody guesses, to 4. */
export async function rate_password(password: string): Promise<number> {
  meter ??= import('@zxcvbn-ts/core').then((module) => new module.ZxcvbnFactory());
  return (await meter).check(password).score;
}
