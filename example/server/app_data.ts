import type { Routes } from './server.ts';

/** Newer data of the app, for the hosts built for one runtime version. */
interface Package {
  runtimeVersion: string;
  jsonAsset: Record<string, unknown>;
  jsonMetadata: { timestamp: number | string; [field: string]: unknown };
}

/** Newer app data over the air. "POST /publish" takes a package as JSON. */
export function app_data_routes(): Routes {
  const published = new Map<string, Package>();

  /** Answers with a part of the newest package, or says why there is nothing to take. */
  const newest = (part: (found: Package) => unknown) => (request: Request) => {
    const query = new URL(request.url).searchParams;
    const found = published.get(query.get('runtimeVersion') ?? '');
    if (!found) return Response.json('NO_BUNDLE');
    const is_known = Number(query.get('currentTimestamp')) >= Number(found.jsonMetadata.timestamp);
    return Response.json(is_known ? 'UP_TO_DATE' : part(found));
  };

  return {
    'POST /publish': async (request) => {
      const fresh = (await request.json()) as Package;
      published.set(fresh.runtimeVersion, fresh);
      return Response.json({});
    },
    'GET /api/1.1/mobile/app-metadata': newest((found) => found.jsonMetadata),
    'GET /api/1.1/mobile/user-assets': newest(({ jsonAsset, jsonMetadata }) => ({
      jsonAsset,
      jsonMetadata,
    })),
  };
}
