import { load_once } from './load_once';

const load_meter = load_once(() =>
  import('@zxcvbn-ts/core').then((module) => new module.ZxcvbnFactory()),
);

/** From 0, for what anybody guesses, to 4. */
export async function rate_password(password: string): Promise<number> {
  return (await load_meter()).check(password).score;
}
