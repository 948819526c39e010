/*
 * Checks how deployed copies of the live version are told from other versions, ordered and asked
 * for their engine number, and what is sent to the editor's server. The first tests share one
 * small table of versions; the last puts a made-up library in place of the global one and reads
 * the call it receives.
 */
import { expect, test, vi } from 'vitest';
import { set_global_lib } from '@/lib';
import { lib_of } from '../../../test/lib';
import {
  canonicalizeLiveVersion,
  deprecateLiveVersion,
  getLastDeployedEngineNumber,
  getLiveVersionCopiesByStatusSorted,
  isLiveVersion,
} from './multiple_live_versions';

const copy = (
  status: string | undefined,
  deploy_timestamp: number,
  mobile_engine_number?: number,
) => ({ live_version_metadata: { status, deploy_timestamp, mobile_engine_number } });

/**
 * Listed out of order on purpose of the sorting: 'live.b' is newer than 'live.a'. The others each
 * fail one condition of the default query, by name, by status or by having no status.
 */
const versions = {
  test: copy('available', 50),
  'live.b': copy('available', 200, 12),
  'live.a': copy('available', 100, 11),
  'live.c': copy('in_progress', 300, 13),
  'live.d': copy(undefined, 400),
};

test('every copy of the live version counts as it', () => {
  // 'livestock' begins with the same letters but lacks the point, so it stays as it is.
  expect(['live', 'live.a', 'livestock', undefined].map(canonicalizeLiveVersion)).toEqual([
    'live',
    'live',
    'livestock',
    undefined,
  ]);
  expect(isLiveVersion('')).toBe(false);
});

test('copies come in the order of their deployment', () => {
  const names = (query: object) => [
    ...getLiveVersionCopiesByStatusSorted({ versions, ...query }).keys(),
  ];
  expect(names({})).toEqual(['live.a', 'live.b']);
  expect(names({ sortOrder: 'descending' })).toEqual(['live.b', 'live.a']);
});

test('the engine is that of the latest build', () => {
  // 'live.c' is still in progress, yet at 300 it is later than 'live.b' at 200, so 13 wins over
  // 12.
  expect(getLastDeployedEngineNumber(versions)).toBe(13);
  expect(getLastDeployedEngineNumber({ test: versions.test })).toBe(17);
});

test('the editor speaks of the app that it edits', () => {
  const post = vi.fn();
  set_global_lib(
    lib_of({
      appname: () => 'vantor',
      app: () => ({ appname: () => 'shop' }),
      current_user: () => ({ _id: () => 'ann' }),
      location: { post },
    }),
  );
  deprecateLiveVersion({ live_app_version: 'live.a' });
  const body = { appname: 'shop', user_id: 'ann', live_app_version: 'live.a' };
  // The third argument is the callback, which is left out of the comparison.
  expect(post.mock.calls[0]?.slice(0, 2)).toEqual([
    'server://appeditor/deprecate_live_version',
    body,
  ]);
});
