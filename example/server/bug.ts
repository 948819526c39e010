import type { Routes } from './server.ts';

/** Takes what the app logs, and shows it to whoever watches the server. */
export const bug_routes: Routes = {
  'POST /bug/client_log': async (request) => {
    const { level, message, data } = (await request.json()) as Record<string, unknown>;
    if (process.stdout.isTTY) console.log(`[${level}] ${message}`, data);
    return Response.json({});
  },
};
