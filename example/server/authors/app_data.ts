import type { Definition } from '../../app/ship.ts';
import type { Routes } from '../answer.ts';
import { anything, body_of, record, type Shape, table, text } from '../body.ts';
import { ship_app } from '../runtime.ts';
import { database_at } from '../visit.ts';
import type { Versions } from './versions.ts';

interface Metadata {
  timestamp: number | string;
  [field: string]: unknown;
}
/** Newer data of the app, for the hosts built for one runtime version. */
const app_package = record({
  runtimeVersion: text,
  jsonAsset: table(anything),
  jsonMetadata: table(anything) as Shape<unknown> as Shape<Metadata>,
});
type Package = ReturnType<typeof app_package>;

/** App data that a phone may take. */
interface Offer {
  metadata: Metadata;
  take(): object | Promise<object>;
}

interface Test {
  definition: Definition;
  /** When: milliseconds since the epoch. */
  edited(): number;
}

const API = '/api/1.1/mobile/';
const FOLDER = new RegExp(`${API}.*`);

/**
 * Newer app data over the air: a package that "POST /publish" has taken from tests as JSON, or the app as its
 * author has published it, for hosts of every kind. `home` is where the served app has its web pages, if
 * not at the host with its name.
 */
export function app_data_routes(versions: Versions, test: Test, home?: string): Routes {
  const packages = new Map<string, Package>();

  function published(address: URL): Offer | undefined {
    const { definition, published } = versions.newest();
    // Each app has an address of its own.
    const is_its_own = address.origin === home || address.hostname.startsWith(`${definition._id}.`);
    if (!is_its_own) return undefined;
    const offer = (app: Definition, timestamp: number, taken?: () => void): Offer => ({
      metadata: { timestamp, last_change: app.last_change },
      take() {
        taken?.();
        return ship_app(app, address.href.replace(FOLDER, ''));
      },
    });
    return database_at(address.href) === 'test'
      ? offer(test.definition, test.edited())
      : offer(definition, published, versions.fetched);
  }
  function packaged(address: URL): Offer | undefined {
    const found = packages.get(address.searchParams.get('runtimeVersion') ?? '');
    return found && { metadata: found.jsonMetadata, take: () => found.jsonAsset };
  }

  /** Answers with the newest, or says why there is nothing to take. */
  const newest = (answer: (offer: Offer) => unknown) => async (request: Request) => {
    const address = new URL(request.url);
    const offer = packaged(address) ?? published(address);
    if (!offer) return Response.json('NO_BUNDLE');
    const known = Number(address.searchParams.get('currentTimestamp'));
    const is_known = known >= Number(offer.metadata.timestamp);
    return Response.json(is_known ? 'UP_TO_DATE' : await answer(offer));
  };

  return {
    'POST /publish': async (request) => {
      const fresh = await body_of(request, app_package);
      packages.set(fresh.runtimeVersion, fresh);
      return Response.json({});
    },
    [`GET ${API}app-metadata`]: newest(({ metadata }) => metadata),
    [`GET ${API}user-assets`]: newest(async ({ metadata, take }) => ({
      jsonAsset: await take(),
      jsonMetadata: metadata,
    })),
  };
}

/** What a phone starts with that has just taken the newest. */
export async function start_on_phone(versions: Versions, base_url: string) {
  const { definition, published } = versions.newest();
  versions.fetched();
  return {
    originallyBundledAppData: await ship_app(definition, base_url),
    originallyBundledMetadata: { timestamp: published },
    runtimeVersion: '1',
  };
}
