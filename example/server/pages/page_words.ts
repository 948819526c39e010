import type { Definition } from '../../app/ship.ts';
import type { AskDatabase } from '../data/database.ts';
import { print_log } from '../log.ts';
import type { AppRuntime } from '../runtime/host.ts';
import { database_of } from '../visit.ts';
import { wire_to } from '../workflows/workflow_host.ts';
import type { WebApps } from './page.ts';

/**
 * Reads what web pages say of themselves as anybody may see it: search engines and link previews are
 * signed in as nobody.
 */
export const page_words =
  (open: (app: Definition) => Promise<AppRuntime>, ask: AskDatabase): WebApps['read_words'] =>
  (app, reader) =>
  async (page, names) => {
    const wire = wire_to({
      user_id: () => null,
      ask_database: (command, body) =>
        ask(command, body, { database: database_of(app), sees_all: false }),
      log: print_log,
    });
    try {
      const runtime = await open(app);
      return JSON.parse(runtime.page_words(page, names, reader, wire));
    } catch (error) {
      // Who opens the page sees it all the same.
      print_log('error', `The words of page ${page} can not be read`, error);
      return {};
    }
  };
