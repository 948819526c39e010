import { APIConnector } from '@/apiconnectorbase/APIConnector';
import { API_CONNECTOR } from '@/constants/known_plugins';
import '@/core/core_elements';
import core_actions from '@/core/core_actions';
import core_datasources from '@/core/core_datasources';
import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';
import core_events from '@/core/core_events';
import { all as core_ktypes } from '@/core/core_ktypes';
import { safe_require } from '@/shared/safe_require';
import { inject_dependencies } from './plugin_loader';
import { offer_plugin } from './plugin_registry';

const server_services = ['algolia_search_engine'];

/** Runs once at start, when the tables have loaded and before anything asks for a definition. */
export function initialize(): void {
  if (globalThis.window === undefined) {
    for (const name of server_services) safe_require(`./optional/services/${name}`);
  }
  offer_plugin(API_CONNECTOR, () => APIConnector);
  inject_dependencies({
    element: registered_elements,
    event: core_events,
    action: core_actions,
    ktype: core_ktypes,
    datasource: core_datasources,
  });
}
