import type { Routes } from './server.ts';

/** The heartbeat of a visitor whom nobody knows, and reports of how fast the app is. */
export const user_routes: Routes = {
  'POST /user/hi': () => Response.json({}),
  'POST /user/apm': async (request) => {
    const { completedTransactions } = (await request.json()) as { completedTransactions?: unknown };
    return Array.isArray(completedTransactions)
      ? Response.json({})
      : refuse('completedTransactions is no list');
  },
};

function refuse(message: string): Response {
  return Response.json({ error_class: 'UnexpectedError', message, args: {} }, { status: 400 });
}
