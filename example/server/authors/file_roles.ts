import { isDeepStrictEqual } from 'node:util';
import { is_plain_record } from '../../../src/u/shared/k_object/kinds.ts';
import { entries_of } from './definition_parts.ts';
import { type Stored, value_at } from './editor_places.ts';

/** As it was before both have changed it, as the authors have it, and as the file has it now. */
type Three = [before: Stored, edited: Stored, now: Stored];

const SEEN = 'view_fields';
/** Shows all fields, whatever `SEEN` names. */
const SEES_ALL = 'view_all';

const parts_at = (name: string, three: Three) => three.map((one) => value_at(one, [name])) as Three;

const names_in = (...records: Stored[]): string[] => [
  ...new Set(records.flatMap(entries_of).map(([name]) => name)),
];

/**
 * The privacy roles of a data type that authors have edited, and a changed file has otherwise by now. What either has
 * closed is closed; what neither had open, and one has opened since, is open.
 */
export function roles_with_edits(...three: Three): Stored {
  const [before, edited, now] = three;
  // Without any roles all is open to everyone.
  if (edited === null || now === null) return edited ?? now;
  const roles = names_in(edited, now).flatMap((name) => {
    const [old, own, other] = parts_at(name, three);
    if (own !== null && other !== null)
      return [[name, role_with_edits([old, own, other], !before)]];
    const was_there = old !== null || (!before && name === 'everyone');
    return was_there ? [] : [[name, own ?? other]];
  });
  return Object.fromEntries(roles);
}

function role_with_edits(three: Three, was_open: boolean): Stored {
  const [, own, other] = parts_at('condition', three);
  // Whoever has the role by the condition of one may not have it by the other's.
  const must_agree = was_open || !isDeepStrictEqual(own, other);
  const parts = names_in(...three).map((name) => {
    const part = parts_at(name, three);
    const [before, edited, now] = part;
    if (name === 'permissions') return [name, permissions_with_edits(part, must_agree)];
    return [name, isDeepStrictEqual(before, edited) ? now : edited];
  });
  return Object.fromEntries(parts.filter(([, part]) => part !== null));
}

function permissions_with_edits(three: Three, must_agree: boolean): Stored {
  const is_open = (grants: (permissions: Stored) => boolean): boolean => {
    const [before, edited, now] = three.map(grants);
    return !!(before || must_agree ? edited && now : edited || now);
  };
  const grants = (name: string) => (permissions: Stored) => !!value_at(permissions, [name]);
  const fields_in = (permissions: Stored, name: string) =>
    entries_of(value_at(permissions, [name])).map(([, field]) => field);
  const open_fields = (name: string) => {
    const fields = [...new Set(three.flatMap((permissions) => fields_in(permissions, name)))];
    const open = fields.filter((field) =>
      is_open(
        (permissions) =>
          fields_in(permissions, name).includes(field) ||
          (name === SEEN && grants(SEES_ALL)(permissions)),
      ),
    );
    return { open, closes_any: open.length < fields.length };
  };
  const made = names_in(...three).map((name) => {
    const is_list = three.some((permissions) => is_plain_record(value_at(permissions, [name])));
    if (is_list) return [name, { ...open_fields(name).open }];
    const is_closed = name === SEES_ALL && open_fields(SEEN).closes_any;
    return [name, !is_closed && is_open(grants(name))];
  });
  return Object.fromEntries(made);
}
