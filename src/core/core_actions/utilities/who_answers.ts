import { or_throw } from '@/lib';

/** Tells the server whose answer it gets, and of which app. */
export function who_answers(): { user_id: string | null; appname: string; app_version: string } {
  const { appname, app_version, current_user } = or_throw();
  return {
    user_id: current_user()?._id() ?? null,
    appname: appname(),
    app_version: app_version(),
  };
}

/** The user has refused, or there was nothing to give. */
export const nothing_given = { aborted: true };
