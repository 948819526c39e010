import { NO_USER } from '@/constants/db';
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

/** Of users, those that conditions of privacy roles ask of the current one. */
function fields_that_give_rights(app: ApplicationVersion): string[] {
  const asked = app
    .custom_types()
    .flatMap((type) => type.privacy_roles())
    .flatMap((role) => (role instanceof PrivacyRole ? role.find_expressions('CurrentUser') : []))
    .map(({ json }) => json.child('next').text('name') ?? '');
  const user = app.custom_type('user');
  return [...new Set(asked)].filter((name) => name && user?.field(name)?.exists());
}
