import { SECOND_MS } from '@/constants/time';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import type { WebWorkflowEngine } from './WebWorkflowEngine';

/** Seconds before the next try, the last one for all that follow. */
const PAUSES = [1, 2, 4, 8, 16, 30];

/**
 * Loads a part of the page when it is first needed. A moment without a network only delays it. When
 * a newer build has taken its place for good, the page has to be loaded again, which its visitor is told.
 */
export function load_once<T>(load: () => Promise<T>): () => Promise<T> {
  let loading: Promise<T> | undefined;
  return () => {
    loading ??= insist(load);
    return loading;
  };
}

async function insist<T>(load: () => Promise<T>): Promise<T> {
  for (let tries = 0; ; tries++) {
    try {
      return await load();
    } catch (failure) {
      if (!tries) log(failure);
    }
    if (await is_outdated()) {
      (or_throw().workflow as WebWorkflowEngine).tell_of_new_version();
      return new Promise(() => {});
    }
    const pause = PAUSES[Math.min(tries, PAUSES.length - 1)] as number;
    await new Promise((resolve) => setTimeout(resolve, pause * SECOND_MS));
  }
}

/** Of a build that has gone the script that runs here is gone, too. */
async function is_outdated(): Promise<boolean> {
  try {
    const { status, body } = await fetch(import.meta.url, { cache: 'no-store' });
    void body?.cancel();
    return status === 404 || status === 410;
  } catch {
    return false;
  }
}
