import type { Routes } from './answer.ts';
import { anything, body_of, record } from './body.ts';
import { print_log } from './log.ts';

const entry = record({ level: anything, message: anything, data: anything });

/** Takes what the app logs, and shows it to whoever watches the server. */
export const bug_routes: Routes = {
  'POST /bug/client_log': async (request) => {
    const { level, message, data } = await body_of(request, entry);
    print_log(String(level), String(message), data);
    return Response.json({});
  },
};
