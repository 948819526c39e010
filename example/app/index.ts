import type { AppData } from '@/mobile/App';

/** The example app. It grows with the runtime: whatever the runtime can do is seen here. */
export function appData(base_url: string): AppData {
  return {
    appjson: { _id: 'example', app_version: 'live' },
    base_url,
  };
}
