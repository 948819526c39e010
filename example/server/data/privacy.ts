import { STATIC_TYPE_PREFIX } from '../../../src/constants/app_json.ts';
import { STATIC_TYPE_DEFINITIONS } from '../../../src/constants/static_types.ts';
import { get_or_make } from '../../../src/u/shared/get_or_make.ts';
import type { Definition, PrivacyRole } from '../../app/ship.ts';
import { records_in, type Stored } from '../../app/stored_forms.ts';
import { fits_field } from './field_values.ts';
import type { MeetsCondition } from './role_conditions.ts';
import type { Fields, Thing } from './store.ts';

export type Privacy = ReturnType<typeof privacy>;

/** Everybody who sees a thing at all sees these of it. */
const open_fields = [
  '_id',
  'Created By',
  'Created Date',
  'Modified Date',
  'Slug',
  'user_signed_up',
];

interface Role {
  permissions: NonNullable<PrivacyRole['permissions']>;
  /** Not everybody has it. */
  is_given: boolean;
}

interface StoredRole extends Role {
  condition?: Stored;
}

/** The role that everybody has. What is left of another one whose condition was deleted is nobody's. */
const EVERYONE = 'everyone';

const static_types = Object.fromEntries(
  Object.entries(STATIC_TYPE_DEFINITIONS).map(([name, type]) => [STATIC_TYPE_PREFIX + name, type]),
);

/** Of a type by its name. Nothing for those that are open to all; those of a deleted type are closed. */
function roles_of(definition: Definition, name: string): StoredRole[] | undefined {
  const is_static = Object.hasOwn(static_types, name);
  const user_types = (is_static ? static_types : definition.user_types) ?? {};
  if (!Object.hasOwn(user_types, name)) return name === 'user' ? undefined : [];
  const type = user_types[name];
  if (typeof type !== 'object' || !type) return [];
  if (type.privacy_role === undefined) return undefined;
  return records_in(type.privacy_role).flatMap(([role, { condition, permissions = {} }]) =>
    condition || role === EVERYONE ? [{ condition, permissions, is_given: !!condition }] : [],
  );
}

/** What the privacy roles of the app's data types let a user do. Types without roles are open to all. */
export function privacy(served: { definition: Definition }, meets: MeetsCondition) {
  const known = new WeakMap<Definition, Map<string, StoredRole[] | undefined>>();

  /** Those that the user has for the thing. A search asks for each of its things. */
  function roles(thing: Thing, user_id?: string): Role[] | undefined {
    const { definition } = served;
    const by_type = get_or_make(known, definition, () => new Map());
    if (!by_type.has(thing.type)) {
      by_type.set(thing.type, roles_of(definition, thing.type.replace(/^custom\./, '')));
    }
    return by_type
      .get(thing.type)
      ?.filter(({ condition }: StoredRole) => !condition || meets(condition, thing, user_id));
  }

  /** What the user sees of the thing; nothing, when no role shows it and it isn't himself. */
  function seen(thing: Thing | undefined, user_id?: string): Fields | undefined {
    if (!thing?.data) return undefined;
    const all = roles(thing, user_id);
    const sees_all = !all || all.some(({ permissions }) => permissions.view_all);
    if (sees_all && !thing.data.authentication) return thing.data;
    const { authentication, ...data } = thing.data;
    const is_oneself = thing.type === 'user' && thing.id === user_id;
    const is_for_staff = all?.some(({ is_given, permissions }) => is_given && permissions.view_all);
    const shown_login = is_oneself
      ? authentication
      : is_for_staff && addresses_in(authentication as Logins | undefined);
    const own = shown_login ? { authentication: shown_login } : {};
    if (sees_all) return { ...data, ...own };
    const fields = all.flatMap(({ permissions }) => Object.values(permissions.view_fields ?? {}));
    const is_shown = fields.length > 0 || all.some(({ permissions }) => permissions.search_for);
    if (!is_shown && !is_oneself) return undefined;
    const shown = new Set([...open_fields, ...fields]);
    const visible = Object.entries(data).filter(([field]) => shown.has(field));
    return { ...Object.fromEntries(visible), ...own };
  }

  return {
    seen,

    /** What the user sees of the thing in a search: nothing, when searches may not find it. */
    searched(thing: Thing | undefined, user_id?: string): Fields | undefined {
      const finds =
        thing && (roles(thing, user_id)?.some(({ permissions }) => permissions.search_for) ?? true);
      return finds ? seen(thing, user_id) : undefined;
    },

    /** Whether the user may read the private files that belong to the thing. */
    shows_files: (thing: Thing | undefined, user_id?: string): boolean =>
      !!thing?.data &&
      (roles(thing, user_id)?.some(({ permissions }) => permissions.view_attachments) ?? true),

    /** Whether the user's inputs may write this to the field by themselves. */
    binds: (thing: Thing, field: string, value: unknown, user_id?: string): boolean =>
      fits_field(served.definition, thing.type, field, value) &&
      (roles(thing, user_id)?.some(
        ({ permissions: { auto_binding, binding_fields } }) =>
          auto_binding && Object.values(binding_fields ?? {}).includes(field),
      ) ??
        bound_fields(served.definition).has(field)),
  };
}

/** For the server itself, where it finds out who may see what. */
export const reads_all: Privacy = {
  seen: (thing) => thing?.data ?? undefined,
  searched: (thing) => thing?.data ?? undefined,
  shows_files: () => true,
  binds: () => false,
};

/** Things of the test version follow the roles that its authors give them there. */
export function privacy_by_version(live: Privacy, test: Privacy): Privacy {
  const of = (thing?: Thing) => (thing?.database === 'test' ? test : live);
  return {
    seen: (thing, ...asker) => of(thing).seen(thing, ...asker),
    searched: (thing, ...asker) => of(thing).searched(thing, ...asker),
    shows_files: (thing, ...asker) => of(thing).shows_files(thing, ...asker),
    binds: (thing, ...change) => of(thing).binds(thing, ...change),
  };
}

type Logins = Record<string, { email?: unknown } | null>;

/** Of the user's own account, and of those at outside services: no token goes to anybody else. */
const addresses_in = (logins: Logins = {}) =>
  Object.fromEntries(
    Object.entries(logins).flatMap(([name, login]) =>
      typeof login?.email === 'string' ? [[name, { email: login.email }]] : [],
    ),
  );

const bound_by_app = new WeakMap<object, Set<string>>();

/** The fields to which inputs of the app are bound. */
const bound_fields = (definition: Definition): Set<string> =>
  get_or_make(bound_by_app, definition, () => {
    const fields = new Set<string>();
    JSON.stringify(definition, (_, value) => {
      if (value?.auto_binding && typeof value.bind_field === 'string') fields.add(value.bind_field);
      return value;
    });
    return fields;
  });
