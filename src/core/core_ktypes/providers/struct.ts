/*
 * Builds a type out of the text of its own id: the definition decoded there becomes a map from
 * field key to shown word and member type, and the plugin's methods close over that map. Values
 * are StaticObjects tagged with the full id. Work on a single field is handed to that field's own
 * type, looked up in ktypes when it is needed. Data is held by key throughout; the words serve
 * display and what plugin code reads.
 */
import { generate_JS_to_kestro_error } from '@/core/core_elements/core_elements_utilities/plain_values';
import { rehydrate_tree } from '@/db/hydrate';
import { StaticObject } from '@/db/values/StaticObject';
import type { KtypePlugin, KtypeProvider } from '@/lang/contracts/ktype';
import type { MessageSpec } from '@/lang/contracts/message';
import type { AuthorValue } from '@/lang/contracts/values';
import * as ktypes from '@/lang/ktypes';
import { or_throw } from '@/lib';
import { base64decode } from '@/u/client/buffer';
import { UnexpectedError } from '@/u/shared/errors';
import { is_record } from '@/u/shared/k_object';

type Field = [display: string, ktype_id: string];

const has_fields = (value: AuthorValue) => is_record(value) && !Array.isArray(value);

/**
 * A structured value whose definition stands in the type's id, as Base64 of the JSON text of its
 * caption and its fields. Rows of grouped lists and results of custom events are such values.
 */
function create_struct(encoded: string): KtypePlugin {
  const id = `struct.${encoded}`;
  const { caption, definition } = JSON.parse(base64decode(encoded));
  // A null or absent definition counts as having no fields, but a text is refused here, before
  // Object.entries could turn "text" into fields 0 to 3.
  if (!has_fields(definition ?? {})) throw new UnexpectedError(`Bad struct val: ${encoded}`);
  const fields = new Map<string, Field>(Object.entries(definition ?? {}));
  const make = (data: AuthorValue, db?: AuthorValue) => new StaticObject(data, db, id);

  return {
    display: () => caption,
    get_message_names: () => [...fields.keys()],
    get_message: (name) => field_message(name, fields.get(name)),
    equals(a, b) {
      // Two missing values are equal, a missing and a present one are not; past this line both can
      // be asked for their children.
      if (!a || !b) return !a && !b;
      return [...fields].every(([key, [, ktype_id]]) =>
        ktypes.get(ktype_id).equals(a.child(key).get(), b.child(key).get()),
      );
    },
    get_sample: () =>
      make(
        Object.fromEntries(
          [...fields].map(([key, [, ktype_id]]) => [key, ktypes.get(ktype_id).get_sample()]),
        ),
      ),
    get_kestro_null: () => null,
    cast(value) {
      if (!has_fields(value)) return null;
      // A value with raw() is already wrapped. Under this same id it is returned as it is; under
      // another id its data and db are wrapped anew, keys unchanged.
      if (typeof value.raw === 'function') {
        return value.ktype_id === id ? value : make(value.raw(), value.db);
      }
      const data = plain_copy(value);
      return data && make(data);
    },
    get_JS_object(value) {
      const data = typeof value?.raw === 'function' ? value.raw() : null;
      if (!has_fields(data)) return null;
      const db = or_throw().db_instance();
      return Object.fromEntries(
        [...fields].map(([key, [display, ktype_id]]) => [
          display,
          ktypes.get(ktype_id).get_JS_object(rehydrate_tree(db, data[key])),
        ]),
      );
    },
    /** Plugin code names the fields by their keys here, though it is given them by their words. */
    JS_to_kestro(value) {
      if (value == null) return null;
      if (!has_fields(value)) return generate_JS_to_kestro_error(caption, value);
      // Converts just the keys that are given, so absent fields stay absent: { agg0: '3' } becomes
      // { agg0: 3 } without a grouping0.
      const convert = ([key, member]: [string, AuthorValue]) => {
        const field = fields.get(key);
        if (!field) throw new UnexpectedError(`the key ${key} is not part of the ktype definition`);
        return [key, ktypes.get(field[1]).JS_to_kestro(member)];
      };
      return make(Object.fromEntries(Object.entries(value).map(convert)));
    },
    storable: false,
    bindable: true,
    is_aggregate: caption === 'Grouping',
  };
}

function field_message(name: string, field: Field | undefined): MessageSpec {
  const [display, ktype_id] = field ?? [`[Missing: ${name}]`, 'null'];
  return {
    description: `'s ${display}`,
    section: 'Field Data',
    ret_ktype: ktype_id,
    is_lookup: true,
  };
}

/** Nothing for a value that has no JSON text. */
function plain_copy(value: AuthorValue): AuthorValue {
  // A circular record makes stringify throw, and an undefined text makes parse throw; both end as
  // null, which cast passes on instead of wrapping it.
  try {
    return JSON.parse(JSON.stringify(value));
  } catch {
    return null;
  }
}

const struct: KtypeProvider = {
  get: create_struct,
  list: () => undefined,
  display: () => 'struct',
};
export default struct;
