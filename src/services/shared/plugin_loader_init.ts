import { APIConnector } from '@/apiconnectorbase/APIConnector';
import { API_CONNECTOR } from '@/constants/known_plugins';
import '@/core/core_elements';
import core_actions from '@/core/core_actions';
import core_datasources from '@/core/core_datasources';
import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';
import core_events from '@/core/core_events';
import { all as core_ktypes } from '@/core/core_ktypes';
import { runmode_pluginservice_getter } from '@/services/client/runmode_pluginservice_getter';
import { safe_require } from '@/shared/safe_require';
import * as plugin_getter from './plugin_getter';
import { inject_dependencies } from './plugin_loader';
import { offer_plugin } from './plugin_registry';

const server_services = ['algolia_search_engine'];

/**
 * Runs once at start, when the tables have loaded and before anything asks for a definition.
 * `packages` gives what the code of plugins may use.
 */
export function initialize(packages?: () => Record<string, unknown>): void {
  if (globalThis.window === undefined) {
    for (const name of server_services) safe_require(`./optional/services/${name}`);
  }
  offer_plugin(API_CONNECTOR, () => APIConnector);
  // The app may have no plugin, and then nothing of theirs is loaded.
  plugin_getter.initialize((...asked) => runmode_pluginservice_getter(...asked), packages);
  inject_dependencies({
    element: registered_elements,
    // Hardly any first view asks for these.
    get event() {
      return core_events;
    },
    get action() {
      return core_actions;
    },
    ktype: core_ktypes,
    datasource: core_datasources,
  });
}
