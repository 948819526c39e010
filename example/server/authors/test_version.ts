import type { Definition } from '../../app/ship.ts';
import type { EditorVersions } from './editor_versions.ts';
import type { Versions } from './versions.ts';

/** The app as its authors have it at the moment, which "/version-test" shows with data of its own. */
export function test_version(served: Versions, edited: EditorVersions) {
  let known: { definition: Definition; source: Definition; last_change?: number } | undefined;

  return {
    get definition(): Definition {
      return known?.definition ?? served.definition;
    },
    /** When, in milliseconds since the epoch: later than whoever has none of it. */
    edited: (): number => edited.newest('test')?.last_change_date ?? served.newest().published,
    /** Has to be done before a request is answered that concerns it. */
    async ready(): Promise<void> {
      // Until somebody edits the app there is but one.
      if (edited.newest('test')) await edited.ready();
      const source = served.definition;
      const last_change = edited.newest('test')?.last_change;
      if (known?.source === source && known.last_change === last_change) return;
      const newest = last_change === undefined ? source : edited.definition('test');
      known = { definition: { ...newest, app_version: 'test' }, source, last_change };
    },
  };
}
