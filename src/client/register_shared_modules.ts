/*
 * Gathers modules of the runtime in one table, from the name by which plugin code asks for a
 * module to a function that gives it. The static imports bring the modules in together with this
 * one; the functions put off only the reading of each import until somebody calls them. That
 * matters where modules import each other in a circle, since an import read too early may not have
 * its value yet. Two tables, of actions and of events, also get their module's exports as a
 * prototype on the way out, and the date library is fetched by a call.
 */
import * as apiconnectorbase from '@/apiconnectorbase';
import * as assert from '@/assert';
import * as box from '@/box';
import * as analytics from '@/client/analytics';
import * as property_utils from '@/client/debugger/property_utils';
import client_config from '@/client_config';
import * as apiconnectorbase_constants from '@/constants/apiconnectorbase';
import * as app_json from '@/constants/app_json';
import * as auth from '@/constants/auth';
import * as composer from '@/constants/composer';
import * as core from '@/constants/core';
import * as currency from '@/constants/currency';
import * as db from '@/constants/db';
import * as domain from '@/constants/domain';
import * as elements from '@/constants/elements';
import * as fonts from '@/constants/fonts';
import * as known_plugins from '@/constants/known_plugins';
import * as local_storage_keys from '@/constants/local_storage_keys';
import * as constants_locations from '@/constants/locations';
import * as plugin from '@/constants/plugin';
import * as runmode from '@/constants/runmode';
import * as special_keys from '@/constants/special_keys';
import * as test_apps from '@/constants/test_apps';
import * as time from '@/constants/time';
import * as workflow from '@/constants/workflow';
import core_actions, * as of_actions from '@/core/core_actions';
import core_actions_consts from '@/core/core_actions/utilities/core_actions_consts';
import * as generic_actions_utilities from '@/core/core_actions/utilities/generic_actions_utilities';
import core_datasources from '@/core/core_datasources';
import * as core_ds_db_ops_utilities from '@/core/core_datasources/utilities/core_ds_db_ops_utilities';
import * as core_ds_field_names from '@/core/core_datasources/utilities/core_ds_field_names';
import * as core_ds_workflow_utilities from '@/core/core_datasources/utilities/core_ds_workflow_utilities';
import * as element_registry from '@/core/core_elements/core_elements_utilities/element_registry';
import * as element_transformer from '@/core/core_elements/core_elements_utilities/element_transformer';
import * as element_utils from '@/core/core_elements/core_elements_utilities/element_utils';
import * as element_workflows from '@/core/core_elements/core_elements_utilities/element_workflows';
import * as element_modifications from '@/core/core_elements/legacy/responsive_v0/element_modifications';
import * as dropdowns from '@/core/core_elements/shared/dropdowns';
import * as groups from '@/core/core_elements/shared/groups';
import * as icons from '@/core/core_elements/shared/icons';
import * as image_utils from '@/core/core_elements/shared/image_utils';
import * as inputs from '@/core/core_elements/shared/inputs';
import * as pictureinputs from '@/core/core_elements/shared/pictureinputs';
import * as sliderinputs from '@/core/core_elements/shared/sliderinputs';
import core_events, * as of_events from '@/core/core_events';
import * as event_element_mapping from '@/core/core_events/event_element_mapping';
import * as numeric_format_utilities from '@/core/core_ktypes/utilities/numeric_format_utilities';
import * as property_applications from '@/core/property_applications';
import * as shared_fields from '@/core/shared_fields';
import * as status_bar from '@/core/status_bar';
import * as widgets from '@/core/widgets';
import * as client_db from '@/db/client_db';
import db_db from '@/db/db';
import * as hydrate from '@/db/hydrate';
import db_values from '@/db/values/db_values';
import { StaticObject } from '@/db/values/StaticObject';
import css from '@/editor/css';
import * as external from '@/external';
import * as k_location from '@/geolocation/k_location';
import appquery from '@/lang/appquery';
import * as color_tokens from '@/lang/color_tokens';
import * as context from '@/lang/evaluation/context';
import * as element_edit_eval from '@/lang/evaluation/element_edit_eval';
import * as element_eval from '@/lang/evaluation/element_eval';
import * as element_props from '@/lang/evaluation/element_props';
import * as eval_node_state from '@/lang/evaluation/eval_node_state';
import * as node_eval from '@/lang/evaluation/node_eval';
import * as page_state from '@/lang/evaluation/page_state';
import state_keys from '@/lang/evaluation/state_keys';
import * as ktype_ids from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import lang from '@/lang/lang';
import * as plugins from '@/lang/plugins';
import * as workflow_utils from '@/lang/workflow/workflow_utils';
import * as languages from '@/languages';
import lib from '@/lib';
import * as locations from '@/locations';
import * as logger from '@/logger';
import * as apm from '@/monitoring/apm';
import * as memory from '@/monitoring/utilities/memory';
import * as services from '@/services';
import * as editor_utils from '@/services/client/editor_utils';
import * as internal_service_registry from '@/services/shared/internal_service_registry';
import * as plugin_getter from '@/services/shared/plugin_getter';
import * as plugin_registry from '@/services/shared/plugin_registry';
import { querystring, url } from '@/shared/address_codecs';
import * as algolia_client from '@/shared/algolia_client';
import * as domain_utilities from '@/shared/domain_utilities';
import * as environment_utilities from '@/shared/environment_utilities';
import * as external_api_utilities from '@/shared/external_api_utilities';
import * as payment_converter from '@/shared/payment_converter';
import * as stripe_utilities from '@/shared/stripe_utilities';
import * as multiple_live_versions from '@/shared/version_control/multiple_live_versions';
import * as autorun from '@/u/shared/async/autorun';
import * as k_async from '@/u/shared/async/k_async';
import * as k_fiber from '@/u/shared/async/k_fiber';
import { require_date_library } from '@/u/shared/dates';
import * as decaf from '@/u/shared/decaf';
import * as incremental from '@/u/shared/incremental';
import * as util from '@/util';
import * as webfonts from '@/webfonts';

/** Plugins find the functions of such a module in its table. They are no entries, and nobody else meets them. */
const with_functions = <T extends object>(table: T, module: object): T =>
  Object.setPrototypeOf(table, { ...module });

/** The runtime's own modules, and some libraries, for plugin code. Each is loaded when it is first asked for. */
export const shared_modules = {
  // The keys are plain strings that plugin code spells out, so the compiler won't find those who
  // use one that is renamed or removed. What a function gives depends on how its module was
  // imported: with `* as` it is the namespace with all exports, as for './util', and otherwise a
  // single export, as for './lib' or './db/values/StaticObject'. Changing the form of an import
  // therefore changes what plugins receive. The table has no declared type, so that TypeScript
  // keeps the exact type behind each key.
  url: () => url,
  // This name and `url` are those of modules in Node, but both come from
  // '@/shared/address_codecs', so a plugin finds only what is defined there.
  querystring: () => querystring,
  './apiconnectorbase': () => apiconnectorbase,
  './assert': () => assert,
  './box': () => box,
  './client_config': () => client_config,
  './languages': () => languages,
  './locations': () => locations,
  './logger': () => logger,
  './util': () => util,
  './webfonts': () => webfonts,
  './client/analytics': () => analytics,
  './client/debugger/property_utils': () => property_utils,
  './constants/apiconnectorbase': () => apiconnectorbase_constants,
  './constants/app_json': () => app_json,
  './constants/auth': () => auth,
  './constants/composer': () => composer,
  './constants/core': () => core,
  './constants/db': () => db,
  './constants/domain': () => domain,
  './constants/elements': () => elements,
  './constants/fonts': () => fonts,
  './constants/known_plugins': () => known_plugins,
  './constants/local_storage_keys': () => local_storage_keys,
  './constants/locations': () => constants_locations,
  './constants/plugin': () => plugin,
  './constants/runmode': () => runmode,
  './constants/special_keys': () => special_keys,
  './constants/test_apps': () => test_apps,
  './constants/time': () => time,
  './constants/workflow': () => workflow,
  './core/shared_fields': () => shared_fields,
  './core/status_bar': () => status_bar,
  './core/core_actions': () => with_functions(core_actions, of_actions),
  './core/core_actions/utilities/core_actions_consts': () => core_actions_consts,
  './core/core_actions/utilities/generic_actions_utilities': () => generic_actions_utilities,
  './core/core_ktypes/utilities/numeric_format_utilities': () => numeric_format_utilities,
  './core/core_datasources': () => core_datasources,
  './core/core_datasources/utilities/core_ds_db_ops_utilities': () => core_ds_db_ops_utilities,
  './core/core_datasources/utilities/core_ds_field_names': () => core_ds_field_names,
  './core/core_datasources/utilities/core_ds_workflow_utilities': () => core_ds_workflow_utilities,
  './core/core_elements/core_elements_utilities/element_registry': () => element_registry,
  './core/core_elements/core_elements_utilities/element_transformer': () => element_transformer,
  './core/core_elements/core_elements_utilities/element_utils': () => element_utils,
  './core/core_elements/core_elements_utilities/element_workflows': () => element_workflows,
  './core/core_elements/legacy/responsive_v0/element_modifications': () => element_modifications,
  './core/core_elements/shared/dropdowns': () => dropdowns,
  './core/core_elements/shared/groups': () => groups,
  './core/core_elements/shared/icons': () => icons,
  './core/core_elements/shared/image_utils': () => image_utils,
  './core/core_elements/shared/inputs': () => inputs,
  './core/core_elements/shared/pictureinputs': () => pictureinputs,
  './core/core_elements/shared/sliderinputs': () => sliderinputs,
  './core/core_events/event_element_mapping': () => event_element_mapping,
  './core/core_events': () => with_functions(core_events, of_events),
  './core/property_applications': () => property_applications,
  './core/widgets': () => widgets,
  './db/db': () => db_db,
  './db/hydrate': () => hydrate,
  './db/values/db_values': () => db_values,
  './db/values/StaticObject': () => StaticObject,
  './editor/css': () => css,
  './external': () => external,
  './geolocation/k_location': () => k_location,
  './lang/appquery': () => appquery,
  './lang/ktype_ids': () => ktype_ids,
  './lang/ktypes': () => ktypes,
  './lang/color_tokens': () => color_tokens,
  './lang/lang': () => lang,
  './lang/plugins': () => plugins,
  './lang/evaluation/element_edit_eval': () => element_edit_eval,
  './lang/evaluation/element_eval': () => element_eval,
  './lang/evaluation/element_props': () => element_props,
  './lang/evaluation/eval_node_state': () => eval_node_state,
  './lang/evaluation/node_eval': () => node_eval,
  './lang/evaluation/page_state': () => page_state,
  './lang/evaluation/state_keys': () => state_keys,
  './lib': () => lib,
  './monitoring/apm': () => apm,
  './services': () => services,
  './services/client/editor_utils': () => editor_utils,
  './services/shared/internal_service_registry': () => internal_service_registry,
  './services/shared/plugin_getter': () => plugin_getter,
  './services/shared/plugin_registry': () => plugin_registry,
  './shared/domain_utilities': () => domain_utilities,
  './shared/environment_utilities': () => environment_utilities,
  './shared/external_api_utilities': () => external_api_utilities,
  './shared/payment_converter': () => payment_converter,
  './u/shared/decaf': () => decaf,
  './u/shared/async/k_fiber': () => k_fiber,
  './db/client_db': () => client_db,
  './u/shared/async/autorun': () => autorun,
  './u/shared/async/k_async': () => k_async,
  './u/shared/incremental': () => incremental,
  './monitoring/utilities/memory': () => memory,
  './shared/stripe_utilities': () => stripe_utilities,
  './lang/evaluation/context': () => context,
  './shared/version_control/multiple_live_versions': () => multiple_live_versions,
  './shared/algolia_client': () => algolia_client,
  './lang/workflow/workflow_utils': () => workflow_utils,
  './constants/currency': () => currency,
  'moment-timezone': () => require_date_library(),
};
