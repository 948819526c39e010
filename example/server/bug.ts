import type { Routes } from './server.ts';

/** Shows an entry of the log to whoever watches the server. */
export function print_log(level: string, message: string, data: unknown): void {
  if (process.stdout.isTTY) console.log(`[${level}] ${message}`, data);
}

/** Takes what the app logs, and shows it to whoever watches the server. */
export const bug_routes: Routes = {
  'POST /bug/client_log': async (request) => {
    const { level, message, data } = (await request.json()) as Record<string, unknown>;
    print_log(String(level), String(message), data);
    return Response.json({});
  },
};
