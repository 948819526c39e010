import type { Routes } from '../answer.ts';
import { anything, body_of, list, record } from '../body.ts';
import type { Sessions } from './sessions.ts';

/** The heartbeat, which tells the phone who is signed in, reports of how fast the app is and of its maps. */
export const user_routes = (sessions: Sessions): Routes => ({
  'POST /user/hi': (request) => Response.json({ kestro_session_uid: sessions.user(request) }),
  'POST /user/m/realtime_update': () => Response.json({}),
  /** Each map costs the platform: the answer tells whether the page may have more. */
  'POST /user/m/gmap': async (request) => {
    await body_of(request, record({ appname: anything, mode: anything, first: anything }));
    return Response.json(true);
  },
  'POST /user/apm': async (request) => {
    await body_of(request, record({ completedTransactions: list(anything) }));
    return Response.json({});
  },
});
