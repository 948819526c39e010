import { NO_USER } from '@/constants/db';
import { RightsTopic } from '@/constants/notifier_topics';
import type { ApplicationVersion } from '@/lang/app/ApplicationVersion';
import { PrivacyRole } from '@/lang/types/PrivacyRole';
import { or_throw } from '@/lib';
import { autotop } from '@/u/shared/async/autorun';

/**
 * What somebody may see rests on fields of his own, such as his role. When one of them changes, the app
 * asks for everything anew: what he may not see any more leaves the screen, and what he may see now comes.
 */
export function follow_own_rights(): void {
  const { app, current_user, db_instance, workflow } = or_throw();
  let fields: string[] | undefined;
  let known = '';
  let user_id = '';
  autotop(() => {
    // An editor has yet to load them.
    fields ??= fields_that_give_rights(app());
    if (!fields.length) return;
    const user = current_user();
    const id = user._id();
    if (id === NO_USER) return;
    const rights = JSON.stringify(fields.map((field) => user.child(field)?.raw() ?? null));
    const has_changed = id === user_id && rights !== known;
    user_id = id;
    known = rights;
    // His own workflow may have changed them: the server has to know it, too.
    if (has_changed) setTimeout(() => workflow.wait_for_server(() => db_instance().see_anew()));
  });
}

/**
 * They may also rest on things that he can't see, such as the list of a team's members, and the app's author
 * may give it other privacy roles, or its first ones: the server tells when something there has changed them.
 */
export function follow_rights_from_others(): void {
  const { current_user, db_instance, workflow } = or_throw();
  const watched = new Set<string>();
  autotop(() => {
    const id = current_user()._id();
    if (watched.has(id)) return;
    watched.add(id);
    const db = db_instance();
    let known = 0;
    db.watch_topic(
      [RightsTopic, db.name_in_topics(), id],
      () => known,
      ({ version = 0 }) => {
        // The first answer tells where to begin.
        const has_changed = known > 0 && version > known;
        known = Math.max(known, version);
        if (!has_changed || current_user()._id() !== id) return;
        workflow.wait_for_server(() => db_instance().see_anew());
      },
    );
  });
}

const roles_in = (app: ApplicationVersion): PrivacyRole[] =>
  app
    .custom_types()
    .flatMap((type) => [...type.privacy_roles()])
    .flatMap((role) => (role instanceof PrivacyRole ? [role] : []));

/** Of users, those that conditions of privacy roles ask of the current one. */
function fields_that_give_rights(app: ApplicationVersion): string[] {
  const asked = roles_in(app)
    .flatMap((role) => role.find_expressions('CurrentUser'))
    .map(({ json }) => json.child('next').text('name') ?? '');
  const user = app.custom_type('user');
  return [...new Set(asked)].filter((name) => name && user?.field(name)?.exists());
}
