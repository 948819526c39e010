import { is_plain_record } from '@/u/shared/k_object';
import { is_json_text } from './is_json_text';
import { in_json } from './parameter_values';

type Write = (text: string, id: string) => string;

/** Stands in each place for its value, with quotes around it and without: another number everywhere. */
function numbers(first: 1 | 2): Write {
  let place = 0;
  return () => `${first}${place++}`;
}

/**
 * A body of JSON. Values may be JSON themselves, or a part of it that ends a quote and begins the next item of
 * a list: they stand as they are. But a quote in what somebody has typed must not keep his order from being
 * sent, nor give the body around it other members.
 */
export function json_with(fill: (write: Write) => string): string {
  const [template, other] = [fill(numbers(1)), fill(numbers(2))];
  const keeps_body = (text: string) =>
    is_json_text(text) &&
    (!is_json_text(template) ||
      (fits(JSON.parse(template), JSON.parse(other), JSON.parse(text)) &&
        repeated(template) === repeated(text)));
  const as_told = fill(in_json);
  if (keeps_body(as_told)) return as_told;
  const mended = fill((text, id) => {
    const alone = (one: string) => {
      const number = numbers(1);
      return fill((...value) => (value[1] === id ? one : number(...value)));
    };
    const quoted = JSON.stringify(text);
    const as_text = quoted.slice(1, -1);
    const fitting = [in_json(text), text, as_text].find((one) => keeps_body(alone(one)));
    // No quotes are around a number, and where its author has forgotten them, he has to hear of it.
    return fitting ?? (is_json_text(alone(in_json(text))) ? quoted : as_text);
  });
  return is_json_text(mended) || is_json_text(as_told) ? mended : as_told;
}

/** Whether the body is what its author wrote, with values in the places where the two templates differ. */
function fits(template: unknown, other: unknown, body: unknown): boolean {
  if (Array.isArray(template)) {
    return Array.isArray(body) && fits_list(template, other as unknown[], body);
  }
  if (is_plain_record(template)) {
    return is_plain_record(body) && fits_record(template, other as object, body);
  }
  if (template === other) return body === template;
  return typeof template === 'number' || typeof body === 'string';
}

function fits_record(
  template: Record<string, unknown>,
  other: object,
  body: Record<string, unknown>,
): boolean {
  const names = Object.keys(template);
  const others = new Map(Object.entries(other));
  return (
    names.length === Object.keys(body).length &&
    names.every(
      (name) =>
        !others.has(name) ||
        (Object.hasOwn(body, name) && fits(template[name], others.get(name), body[name])),
    )
  );
}

/** A value may bring further items to the list in which it stands, which are like the one that its author wrote. */
function fits_list(template: unknown[], others: unknown[], body: unknown[]): boolean {
  const has_value = template.map((one, at) => JSON.stringify(one) !== JSON.stringify(others[at]));
  /** Where in the template the last item may stand. */
  let places = [-1];
  for (const item of body) {
    const next = new Set(places.flatMap((at) => (has_value[at] ? [at, at + 1] : [at + 1])));
    places = [...next].filter((at) => at < template.length && fits(template[at], others[at], item));
  }
  return places.includes(template.length - 1);
}

/** How many members have the name of another one: some services take the first of them, some the last. */
const repeated = (text: string): number =>
  names_in(text) - names_in(JSON.stringify(JSON.parse(text)));
const names_in = (text: string): number =>
  [...text.matchAll(/"[^"\\]*(?:\\.[^"\\]*)*"(\s*:)?/g)].filter(([, colon]) => colon).length;
