import { HYDRATE_STRING } from '../../src/constants/hydration.ts';

/** How stored fields name a thing. */
export const reference = (id: string): string => HYDRATE_STRING + id;

/** The id of the thing that a stored value names, if it names one. */
export function referred_id(value: unknown): string | undefined {
  const text = typeof value === 'string' && value.startsWith(HYDRATE_STRING) ? value : undefined;
  const id = text?.slice(HYDRATE_STRING.length);
  // Values of other kinds are marked by "<".
  return id?.startsWith('<') ? undefined : id;
}
