import type { Routes } from './server.ts';

/** The heartbeat of a visitor whom nobody knows, and reports of how fast the app is. */
export const user_routes: Routes = {
  'POST /user/hi': () => Response.json({}),
  'POST /user/apm': async (request) => {
    const { completedTransactions } = (await request.json()) as { completedTransactions?: unknown };
    if (Array.isArray(completedTransactions)) return Response.json({});
    const message = 'completedTransactions is no list';
    return Response.json({ error_class: 'UnexpectedError', message, args: {} }, { status: 400 });
  },
};
