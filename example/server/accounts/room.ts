/*
 * Builds the parts that know users over one store and ties them together: sessions ask the second
 * factors whether a code is due, and tell the devices when they end. A write that leaves a user
 * nowhere clears what the parts keep of him.
 */
import type { Definition } from '../../app/ship.ts';
import type { Routes } from '../answer.ts';
import type { Store } from '../data/store.ts';
import { account_pages } from './account_pages.ts';
import { accounts } from './accounts.ts';
import { device_routes, devices } from './devices.ts';
import { second_factors } from './second_factors.ts';
import { sessions } from './sessions.ts';
import { user_routes } from './user.ts';

/** Who somebody is, by what he has shown of it. */
export function accounts_room(store: Store, served: { definition: Definition }) {
  const own_accounts = accounts(store);
  const factors = second_factors(store, own_accounts);
  const own_sessions = sessions(store, {
    // Read anew at each call, so a definition that is replaced in `served` counts at once.
    is_asked: (user_id) =>
      !!served.definition.settings?.client_safe?.check_2fa_page && factors.is_on(user_id),
    is_spared: factors.is_spared,
  });
  const known_devices = devices(store);
  own_sessions.on_end(known_devices.session_ends);
  store.on_write((written) => {
    for (const { after } of written) {
      // Passwords are kept by user id without a database, so they go only once no database has the
      // user.
      if (after.type !== 'user' || store.is_anywhere(after.id)) continue;
      own_accounts.forget(after.id);
      factors.drop(after.id);
      // The ended sessions reach `session_ends` too, which takes the user off his phones.
      own_sessions.close_all(after.id);
    }
  });

  const room = {
    accounts: own_accounts,
    second_factors: factors,
    sessions: own_sessions,
    devices: known_devices,
  };
  const routes: Routes = {
    ...account_pages({ ...room, store, schemes: () => schemes_of(served.definition) }),
    ...device_routes(known_devices, own_sessions),
    ...user_routes(own_sessions),
  };
  return { ...room, routes };
}

/** How links begin that open the app: its own, and those of the preview app. */
const schemes_of = ({ _id, settings }: Definition): string[] => [
  `${settings?.secure?.mobile?.app_scheme || `app-${_id}`}:`,
  'kestro:',
];
