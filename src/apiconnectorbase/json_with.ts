import { is_record } from '@/u/shared/k_object';
import { is_json_text } from './is_json_text';
import { in_json } from './parameter_values';

type Write = (text: string, id: string) => string;

/** Stands for a value, with quotes around it and without. */
const PLACE = '8040201060';
const is_place = (value: unknown): boolean =>
  typeof value !== 'object' && String(value).includes(PLACE);

/**
 * A body of JSON. Values may be JSON themselves, or a part of it that ends a quote and begins the next item of
 * a list: they stand as they are. But a quote in what somebody has typed must not keep his order from being
 * sent, nor give the body around it other members.
 */
export function json_with(fill: (write: Write) => string): string {
  const template = fill(() => PLACE);
  const keeps_body = (text: string) =>
    is_json_text(text) && (!is_json_text(template) || is_filled(template, text));
  const as_told = fill(in_json);
  if (keeps_body(as_told)) return as_told;
  const mended = fill((text, id) => {
    const alone = (one: string) => fill((_, other) => (other === id ? one : PLACE));
    const quoted = JSON.stringify(text);
    const as_text = quoted.slice(1, -1);
    const fitting = [in_json(text), text, as_text].find((one) => keeps_body(alone(one)));
    // No quotes are around a number, and where its author has forgotten them, he has to hear of it.
    return fitting ?? (is_json_text(alone(in_json(text))) ? quoted : as_text);
  });
  return is_json_text(mended) || is_json_text(as_told) ? mended : as_told;
}

const is_filled = (template: string, text: string): boolean =>
  has_members_of(JSON.parse(template), JSON.parse(text)) && repeated(template) === repeated(text);

function has_members_of(template: unknown, body: unknown): boolean {
  if (is_place(template) || template === body) return true;
  if (Array.isArray(template) && Array.isArray(body) && template.some(is_place)) {
    const first = template.findIndex(is_place);
    const rest = template.slice(template.findLastIndex(is_place) + 1);
    return (
      has_members_of(template.slice(0, first), body.slice(0, first)) &&
      has_members_of(rest, body.slice(body.length - rest.length))
    );
  }
  if (!is_record(template) || !is_record(body)) return false;
  const names = Object.keys(template);
  return (
    Array.isArray(template) === Array.isArray(body) &&
    names.length === Object.keys(body).length &&
    names.every(
      (name) =>
        is_place(name) || (Object.hasOwn(body, name) && has_members_of(template[name], body[name])),
    )
  );
}

/** How many members have the name of another one: some services take the first of them, some the last. */
const repeated = (text: string): number =>
  names_in(text) - names_in(JSON.stringify(JSON.parse(text)));
const names_in = (text: string): number =>
  [...text.matchAll(/"[^"\\]*(?:\\.[^"\\]*)*"(\s*:)?/g)].filter(([, colon]) => colon).length;
