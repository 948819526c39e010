import * as ktypes from './ktypes';

const never_listed = new Set(['sys', 'element', 'style', 'struct', 'list', 'api_wf_data']);

/** Whether a list or a container may hold things of the type. */
export function isListableKtype(id: string | null | undefined): boolean {
  if (!id) return false;
  const dot = id.indexOf('.');
  if (dot >= 0 && never_listed.has(id.slice(0, dot))) return false;
  const type = ktypes.get(id);
  return !type.is_missing() && type.storable();
}

/** Whether the id names a basic stored type: a text or a date, no thing. */
export function isPrimitiveKtype(id: string | null | undefined): boolean {
  return !!id && id !== 'user' && ktypes.list().some((type) => type.id() === id && type.storable());
}
