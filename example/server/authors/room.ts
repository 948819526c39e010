import type { Definition } from '../../app/ship.ts';
import type { Routes } from '../answer.ts';
import type { Store } from '../data/store.ts';
import type { Appointment } from '../workflows/appointments.ts';
import { app_data_routes } from './app_data.ts';
import { authors } from './authors.ts';
import { with_current_rights } from './current_rights.ts';
import { editor_routes } from './editor.ts';
import { editor_ids } from './editor_ids.ts';
import { editor_versions } from './editor_versions.ts';
import { test_version } from './test_version.ts';
import { app_versions } from './versions.ts';

interface World {
  store: Store;
  /** As the server was started with it. */
  app: Definition;
  /** Served under a name of its own, whatever becomes of the app. */
  beside: Definition;
  /** Where the app has its web pages, if not at the host with its name. */
  home?: string;
}

/** The app: as phones run it, and as its authors have it at the moment. */
export function authors_room({ store, app, beside, home }: World) {
  const versions = app_versions(store, app);
  const edited_versions = editor_versions(store, versions);
  const test = test_version(versions, edited_versions);
  const editing = {
    store,
    served: versions,
    authors: authors(store),
    versions: edited_versions,
    ids: editor_ids(store),
  };
  const newest = (database: string) => (database === 'test' ? test : versions).definition;
  const routes: Routes = {
    ...app_data_routes(versions, test, home),
    ...editor_routes(editing),
  };
  return {
    versions,
    test,
    editing,
    /** As the authors have left the version that has these data. */
    newest,
    /** By which a phone runs that names its number. */
    of_phone: (database: string, last_change?: string): Definition =>
      database === 'test'
        ? test.definition
        : with_current_rights(versions.running(last_change, beside), versions.definition),
    /** By which the server does what was planned: the newest, unless only an older one has the workflow. */
    of_plan: (database: string, planned?: Appointment): Definition =>
      !planned || database === 'test'
        ? newest(database)
        : with_current_rights(versions.with_workflow(planned), versions.definition),
    routes,
  };
}
