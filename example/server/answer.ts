import { print_log } from './log.ts';
import { page, type WebApps } from './pages/page.ts';

/** Answers one address of the app's server. `path` is the part that a trailing `*` stands for. */
export type Handler = (request: Request, path: string) => Response | Promise<Response>;

/** Handlers by method and path ("POST /user/hi"); a path may end in `*`. */
export type Routes = Record<string, Handler>;

/** By the route of its address, or with the page or file that a browser wants. */
export async function answer(
  request: Request,
  pathname: string,
  { routes, apps }: { routes: Routes; apps: WebApps },
): Promise<Response> {
  const key = `${request.method} ${pathname}`;
  const exact = Object.hasOwn(routes, key) ? routes[key] : undefined;
  if (exact) return exact(request, '');
  for (const [pattern, handler] of Object.entries(routes)) {
    const prefix = pattern.slice(0, -1);
    if (pattern.endsWith('*') && key.startsWith(prefix)) {
      return handler(request, key.slice(prefix.length));
    }
  }
  const shown = request.method === 'GET' && (await page(request, pathname, apps));
  if (shown) return shown;
  const message = `Nothing answers ${key}`;
  print_log('warn', message, {});
  return Response.json({ message }, { status: 404 });
}
