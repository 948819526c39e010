import type { Definition } from '../../app/ship.ts';
import { web_address } from '../addresses.ts';
import type { Routes } from '../answer.ts';
import { start_on_phone } from '../authors/app_data.ts';
import { change_of, type Versions, with_page } from '../authors/versions.ts';
import type { AskDatabase } from '../data/database.ts';
import type { AppRuntime } from '../runtime/host.ts';
import { database_at } from '../visit.ts';
import { is_in_scripts } from './built_files.ts';
import { look_routes } from './look.ts';
import type { WebApps } from './page.ts';
import { page_words } from './page_words.ts';

interface World {
  versions: Versions;
  test: { definition: Definition };
  /** Served under a name of its own, whatever becomes of the app. */
  beside: Definition;
  /** Where everybody finds the server. */
  url: string;
  /** Where the app has its web pages, if not at the host with its name. */
  home?: string;
  open: (app: Definition) => Promise<AppRuntime>;
  ask: AskDatabase;
}

/** What browsers show, and where. */
export function pages_room({ versions, test, beside, url, home, open, ask }: World) {
  const home_of = ({ _id }: Definition) => home ?? web_address(url, _id);

  const apps: WebApps = {
    home,
    app(name = versions.definition._id, { href }) {
      const all = [beside, ...versions.all()];
      if (database_at(href) === 'test') all.push(test.definition);
      // Under any other name the page shows the served app.
      return all.findLast(({ _id }) => _id === name) ?? versions.definition;
    },
    // The server may have been started with another file than the last build. Edits have numbers of another kind.
    is_built_in: async (app, document) =>
      app === beside || (app.app_version !== 'test' && is_in_scripts(document, change_of(app))),
    start_on_phone: ({ origin }) => start_on_phone(versions, origin),
    read_words: page_words(open, ask),
    page_name_now: versions.page_name_now,
  };
  const routes: Routes = look_routes(versions);
  return {
    apps,
    /** Where the web pages of the app are that has this one, if it is one. */
    web_pages(page_id: string): string | undefined {
      const app = versions.with_page(page_id) ?? with_page(page_id, test.definition);
      return app && home_of(app);
    },
    /** Where the app has its web pages, if it has any. */
    web_home: (app: Definition): string | undefined =>
      Object.keys(app.pages ?? {}).length ? home_of(app) : undefined,
    routes,
  };
}
