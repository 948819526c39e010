import client_config from '@/client_config';
import { prepare_raw_thing_to_copy } from '@/core/core_actions/utilities/generic_actions_utilities';
import {
  bad_slug_formatting_message,
  is_slug_unique,
} from '@/core/core_ktypes/utilities/slug_utilities';
import type { AuthorValue } from '@/lang/contracts/values';
import { eval_property } from '@/lang/evaluation/node_eval';
import * as ktypes from '@/lang/ktypes';
import { PrivacyRole } from '@/lang/types/PrivacyRole';
import { or_throw } from '@/lib';
import { PromiseClass } from '@/u/shared/async/k_async';
import { UserError } from '@/u/shared/errors';
import { name_visitor } from './account_methods.ts';
import { type ServerMethod, type ServerMethods, settled } from './methods.ts';

/** What the phone does to its copy of the data, the server does to the data. */
const as_on_phone: ServerMethod = ({ action, properties, context }) => {
  const done = new PromiseClass<AuthorValue>(undefined, `running ${action.type()}`);
  action.A.run?.(action, properties, context, done.make_cb());
  return settled(done);
};

/** Whether it depends on who has made a thing of the type who may do something with it. */
const rights_of_maker = (type: string): boolean =>
  [...(ktypes.get(type).custom_type()?.privacy_roles() ?? [])].some(
    (role) => role instanceof PrivacyRole && role.asks_for_maker(),
  );

export const data_methods: ServerMethods = {
  new_thing(step) {
    const type = step.action.get_static_property('thing_type');
    if (!step.action.is_api() && rights_of_maker(type)) name_visitor(step.host);
    return as_on_phone(step);
  },
  change_thing: as_on_phone,
  change_list_of_things: as_on_phone,
  delete_thing(step) {
    const type = step.action.property('to_delete').get_eval_value().id();
    return step.properties.to_delete?._type?.() === type ? as_on_phone(step) : null;
  },
  delete_list_of_things(step) {
    const { type_to_delete, to_delete } = step.properties;
    const things = to_delete.filter((thing: AuthorValue) => thing?._type?.() === type_to_delete);
    return as_on_phone({ ...step, properties: { ...step.properties, to_delete: things } });
  },
  change_current_user: as_on_phone,

  /** Of long lists too, which the phone leaves to the server. */
  copy_list_of_things({ action, properties: { type_to_copy }, context }) {
    const db = or_throw().db_instance();
    const things: AuthorValue[] = eval_property(action, 'to_copy', context)?.all?.() ?? [];
    // The phone has not loaded a long list: it passes over one id for each entry, also for a thing that is gone.
    const is_long = things.length > client_config.max_new_list_length;
    const copies = things.flatMap((thing) => {
      const fields = prepare_raw_thing_to_copy(thing?.raw_shallow?.());
      const id = fields || is_long ? context.UUID_SEED.UUID() : undefined;
      return fields ? db.create(type_to_copy, fields, id) : [];
    });
    return db.static_list(type_to_copy, copies);
  },
  set_slug({ properties: { to_change, slug } }) {
    if (!to_change?._type()) return null;
    const { appname, app_version } = or_throw();
    const slug_value = String(slug ?? '');
    const lookup = {
      appname: appname(),
      app_version: app_version(),
      ignore_privacy_rules: true,
      type: to_change._type(),
      slug_value,
      thing: to_change,
    };
    const fault =
      (slug_value && bad_slug_formatting_message(slug_value)) ||
      (is_slug_unique(lookup) ? null : `There is another thing with the slug “${slug_value}”.`);
    if (fault) throw new UserError('INVALID_SLUG', fault);
    to_change.child('Slug').set(slug_value);
    return { thing: to_change, slug: slug_value };
  },
};
