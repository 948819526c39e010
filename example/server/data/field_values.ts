import type { Definition } from '../../app/ship.ts';

/** What is stored in fields of these types. In others it is a record, or not known here. */
const kinds: Record<string, string> = {
  text: 'string',
  image: 'string',
  file: 'string',
  user: 'string',
  custom: 'string',
  option: 'string',
  number: 'number',
  date: 'number',
  boolean: 'boolean',
};

/** Whether phones can read the value from that field of things of the type. An empty one has any. */
export function fits_field(
  { user_types = {} }: Definition,
  type: string,
  field: string,
  value: unknown,
): boolean {
  const fields = user_types[type.replace(/^custom\./, '')]?.fields ?? {};
  const [kind = ''] = (Object.hasOwn(fields, field) ? fields[field]?.value : '')?.split('.') ?? [];
  if (value == null) return true;
  if (kind === 'list') return Array.isArray(value);
  return !Object.hasOwn(kinds, kind) || typeof value === kinds[kind];
}
