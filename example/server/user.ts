import type { Routes } from './server.ts';

/** Who is signed in, as this server knows it. */
export interface Session {
  uid?: string;
}

/** The heartbeat, and reports of how fast the app is. */
export function user_routes(session: Session): Routes {
  return {
    'POST /user/hi': () => Response.json({ kestro_session_uid: session.uid }),
    'POST /user/apm': async (request) => {
      const { completedTransactions } = (await request.json()) as {
        completedTransactions?: unknown;
      };
      return Array.isArray(completedTransactions)
        ? Response.json({})
        : refuse('completedTransactions is no list');
    },
  };
}

function refuse(message: string): Response {
  return Response.json({ error_class: 'UnexpectedError', message, args: {} }, { status: 400 });
}
