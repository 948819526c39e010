import { is_plain_record } from '../../src/u/shared/k_object/kinds.ts';
import { bad_request } from './refusal.ts';

/** Gives the value when it has the shape. Otherwise it throws, and names the place. */
export type Shape<T> = (value: unknown, place: string) => T;

/** Of what a request says. A text of any length is content: an enciphered request, or a file. */
const LONGEST_TEXT = 4096;
/** Phones that come back ask for so many things at once. */
const MOST_ENTRIES = 10_000;

const simple =
  <T>(type: string): Shape<T> =>
  (value, place) => {
    if (typeof value !== type) throw bad_request(`${place} has to be a ${type}`);
    return value as T;
  };

export const long_text = simple<string>('string');
export const text: Shape<string> = (value, place) => {
  const given = long_text(value, place);
  if (given.length <= LONGEST_TEXT) return given;
  throw bad_request(`${place} has more than ${LONGEST_TEXT} characters`);
};
export const number = simple<number>('number');
/** From 0 on, and written with its digits alone. */
export const whole =
  (most = Number.MAX_SAFE_INTEGER): Shape<number> =>
  (value, place) => {
    const given = number(value, place);
    if (Number.isInteger(given) && given >= 0 && given <= most) return given;
    throw bad_request(`${place} has to be a whole number`);
  };
export const truth = simple<boolean>('boolean');
export const anything: Shape<unknown> = (value) => value;

export const optional =
  <T>(shape: Shape<T>): Shape<T | undefined> =>
  (value, place) =>
    value == null ? undefined : shape(value, place);

export const list =
  <T>(item: Shape<T>, most = MOST_ENTRIES): Shape<T[]> =>
  (value, place) => {
    if (!Array.isArray(value)) throw bad_request(`${place} has to be a list`);
    if (value.length > most) {
      throw bad_request(`${place} has more than ${most} entries`);
    }
    return value.map((one, index) => item(one, `${place}[${index}]`));
  };

/** By names that the sender may choose. */
export const table =
  <T>(item: Shape<T>): Shape<Record<string, T>> =>
  (value, place) => {
    if (!is_plain_record(value)) throw bad_request(`${place} has to be a record`);
    return Object.fromEntries(
      Object.entries(value).map(([key, one]) => [key, item(one, `${place}.${key}`)]),
    );
  };

type Members<Shapes> = {
  [Name in keyof Shapes]: Shapes[Name] extends Shape<infer T> ? T : never;
};

/** Members that the shape doesn't name are left out. */
export const record =
  <Shapes extends Record<string, Shape<unknown>>>(shapes: Shapes): Shape<Members<Shapes>> =>
  (value, place) => {
    if (!is_plain_record(value)) throw bad_request(`${place} has to be a record`);
    return Object.fromEntries(
      Object.entries(shapes).map(([name, shape]) => [
        name,
        shape(Object.hasOwn(value, name) ? value[name] : undefined, `${place}.${name}`),
      ]),
    ) as Members<Shapes>;
  };

/** Node's time for a form grows with the square of its fields: nothing else here reads one. */
export function form_of(text: string): URLSearchParams {
  if (text.split('&', MOST_ENTRIES + 1).length <= MOST_ENTRIES) return new URLSearchParams(text);
  throw bad_request(`The form has more than ${MOST_ENTRIES} fields`);
}

/** The request's JSON, when it has the shape. */
export async function body_of<T>(request: Request, shape: Shape<T>): Promise<T> {
  let body: unknown;
  try {
    body = await request.json();
  } catch {
    throw bad_request('The body is no JSON');
  }
  return shape(body, 'The body');
}
