/*
 * Measures how long a new connector takes to find one call and its type among many configured
 * ones. The preparation builds an app's settings with generated APIs and opens a world on them;
 * the function it returns makes one lookup per run.
 */
import type { Bench } from './bench.ts';
import { prepare } from './timers.ts';

/** The first look at one call of an app, and at the type of what it gives. */
async function look(calls_per_api: number) {
  prepare();
  const { open_world } = await import('../test/world.ts');
  const { APIConnector } = await import('@/apiconnectorbase/APIConnector');
  const call = (id: string) => ({
    name: id,
    method: 'get' as const,
    url: 'https://a.test',
    initialized: true,
    params: Object.fromEntries(
      Array.from({ length: 10 }, (_, at) => [`p${at}`, { key: `k${at}` }]),
    ),
    types: {
      [id]: {
        caption: id,
        fields: Object.fromEntries(
          Array.from({ length: 20 }, (_, at) => [
            `_api_f${at}`,
            { caption: `f${at}`, ret_ktype: 'text' },
          ]),
        ),
      },
    },
  });
  const api = (id: string) => ({
    human: id,
    calls: Object.fromEntries(
      Array.from({ length: calls_per_api }, (_, at) => [`c${at}`, call(`${id}.c${at}`)]),
    ),
  });
  // 50 APIs of 10 calls make 500, 5 of one call make 5; either way a3.c0, looked up below, exists.
  const count = calls_per_api > 1 ? 50 : 5;
  const apis = Object.fromEntries(
    Array.from({ length: count }, (_, at) => [`a${at}`, api(`a${at}`)]),
  );
  open_world({
    app: { settings: { client_safe: { apiconnector2_apis: apis } } },
    lib: { kestro_version: () => 30, appname: () => 'test' },
  });
  // Goes up with each run, so no two connectors carry the same version.
  let version = 0;
  return () => {
    const service = Object.assign(new APIConnector(), { version: String(version++) });
    const type = service.single_ktype('a3.c0');
    // A lookup that finds nothing throws instead of counting as a fast run.
    if (!type || !service.get_call('a3.c0')) throw new Error('The call is not found');
  };
}

const bench: Bench = {
  'the first look at one of 500 calls to outside services': {
    kestro: () => look(10),
    'at one of 5': () => look(1),
  },
};
export default bench;
