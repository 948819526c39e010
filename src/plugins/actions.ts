/*
 * Turns what a plugin declares about its actions into definitions that a workflow can display,
 * edit and run. Actions of an element first wait for their properties and their target, while
 * other client actions go straight to `run_code`; both hand it compiled code and a function that
 * gives the arguments. Server actions run no plugin code here: they carry what the server needs
 * and pass its outcome on. Failures reach the workflow through the callback, with the error first.
 */
import type { ElementInstance } from '@/core/element_instance';
import type { ActionCallback, ActionDefinition } from '@/lang/contracts/action';
import type {
  PluginActionRecord,
  PluginElementAction,
  PluginElementRecord,
} from '@/lang/contracts/plugin_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import type { WorkflowRunContext } from '@/lang/contracts/workflow_run';
import type { Action } from '@/lang/workflow/Action';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import type { ThirdPartyPluginWrapper } from '@/services/shared/ThirdPartyPluginWrapper';
import { run_once } from '@/u/shared/async/autorun';
import { run_without_catching_not_ready } from '@/u/shared/async/k_async';
import { ensure_kestro_error, OwnerError } from '@/u/shared/errors';
import type { CompiledCode } from './code';
import { make_context_object } from './context_object';
import {
  element_action_metadata,
  element_action_rows,
  plugin_metadata,
  plugin_rows,
} from './field_rows';
import { get_field_names } from './fields';
import { make_instance_object } from './instance_object';
import { get_action_properties_with_custom_keys } from './public_values';
import { return_ktype } from './return_type';

/** Seconds that data, and the element that is meant, may take to be there; and then the code. */
const TIMEOUT = 30;

type Run = NonNullable<ActionDefinition['run']>;

const testing_mark = (plugin: ThirdPartyPluginWrapper) => (plugin.is_testing() ? ' (testing)' : '');

/** Runs code, again from its start while it meets data that is still loading, and tells the outcome once. */
function run_code(
  { code, human }: ThirdPartyPluginWrapper,
  action: Action,
  compiled: CompiledCode | undefined,
  arguments_: () => AuthorValue[],
  callback: ActionCallback,
): void {
  // The owner was told why the code can't be compiled when that was first tried. This error ends
  // the action, at later executions too.
  if (!compiled) {
    const display = `The plugin ${human} can't run ${action.display()}: its code has an error`;
    callback(new OwnerError('plugin action without code', { display, action, is_for_owner: true }));
    return;
  }
  run_once(TIMEOUT, () => {
    // Both variables belong to one attempt, so an attempt that broke off leaves nothing behind for
    // the next.
    let failure: OwnerError | undefined;
    let result: AuthorValue;
    run_without_catching_not_ready(() => {
      // The arguments are made within the attempt: properties that are still loading break it off
      // just as the code itself would, and are read again with it.
      const given = arguments_();
      result = code.run_with_error(
        { action },
        () => compiled(...given),
        (error) => {
          // `run_with_error` returns undefined for a failure as well as for code that returns
          // nothing. This callback tells the two apart.
          failure = error;
        },
      );
    });
    // The failure travels beside the result instead of being thrown. An error of `run_once` itself
    // goes before it.
    return { failure, result };
  }).callback((error, outcome) => callback(error ?? outcome?.failure, outcome?.result));
}

/** An action that only the elements of one type have. */
export function make_element_action(
  plugin: ThirdPartyPluginWrapper,
  element_record: PluginElementRecord,
  record: PluginElementAction,
): ActionDefinition {
  const { caption, fields } = record;
  const { display } = element_record;
  // For an action `Rate` of an element type `Rating`, reports say `element_action (Rating-Rate)`.
  const piece = `element_action (${display}-${caption})`;

  function run_on(
    target: ElementInstance,
    action: Action,
    properties: AuthorValue,
    run_context: WorkflowRunContext,
    callback: ActionCallback,
  ): void {
    // This runs after the target has been found and, where it has a canvas to wait for, drawn. The
    // three objects are made once and shared by all attempts of `run_code`.
    const own = make_instance_object(plugin, element_record, target);
    const context = make_context_object(plugin, { instance: target, action, run_context });
    const compiled = plugin.code.create_run_mode_code(record.code, piece);
    run_code(plugin, action, compiled, () => [own, properties, context], callback);
  }
  // There are two waits in a row, each with its own limit: up to 30 seconds for the properties and
  // the target, then up to 30 for the code. Drawing the target comes between them and counts
  // toward neither.
  const run: Run = (action, evaluated, run_context, callback) => {
    run_once(TIMEOUT, () => ({
      properties: get_action_properties_with_custom_keys(action, evaluated, fields),
      target: run_context.element.find_instance_by_id(evaluated.element_id),
    })).callback((error, found) => {
      // An error of the wait goes first. A search that ends without an element gives no error of
      // its own, so one is made for it.
      if (error != null || !found?.target) {
        callback(error ?? missing_target(plugin, action));
        return;
      }
      const { target, properties } = found;
      const go_on = () => run_on(target, action, properties, run_context, callback);
      // Taking the method off the target loses its `this`, which `call` gives back below.
      const { with_canvas } = target as AuthorValue;
      // On a web page its code may have yet to draw it.
      if (with_canvas) with_canvas.call(target, go_on);
      else go_on();
    });
  };

  return {
    category: 'Element Actions',
    display(action) {
      // An element that doesn't exist is named by its type, so the text becomes `Rate a Rating`
      // instead of failing.
      const element = or_throw().app().element(action.get_static_property('element_id'));
      const name = element?.exists() ? element.get_name(true) : `a ${display}`;
      return `${caption} ${name}${testing_mark(plugin)}`;
    },
    field_names: get_field_names(record, true),
    fields: (action) => element_action_rows(action, element_record, record),
    get_field_metadata: (action) => element_action_metadata(action, record),
    _plugin_action_raw: record,
    run,
  };
}

const missing_target = ({ human }: ThirdPartyPluginWrapper, action: Action) =>
  new OwnerError('plugin action without element', {
    display: `The plugin ${human} can't run ${action.display()}: its element is not on this page`,
    is_for_owner: true,
    action,
  });

/** An action of the plugin itself, which runs here or on the app's server. */
export function make_action_definition(
  plugin: ThirdPartyPluginWrapper,
  record: PluginActionRecord,
): ActionDefinition {
  const { display = '', category, type, fields } = record;
  // An action without a type runs here as well, but `not_api` stays false for it, since that asks
  // for a type too.
  const is_for_server = type === 'server_side';
  return {
    display: () => display + testing_mark(plugin),
    category: category || 'plugins',
    data_to_refresh: null,
    not_api: !!type && !is_for_server,
    type,
    field_names: get_field_names(record, true),
    _fields: (action) => plugin_rows(action, record),
    get_field_metadata: (action) => plugin_metadata(action, record),
    _plugin_action_raw: record,
    ...(is_for_server ? server_half(plugin, record) : { run: run_here }),
  };

  function run_here(...[action, evaluated, run_context, callback]: Parameters<Run>): void {
    const compiled = plugin.code.create_run_mode_code(record.code?.client, `action (${display})`);
    const is_mobile = type === 'client_side_mobile';
    const context = make_context_object(plugin, { action, run_context, is_mobile });
    // The properties are read anew at each attempt, while the context above is made once for the
    // execution.
    const given = () => [
      get_action_properties_with_custom_keys(action, evaluated, fields),
      context,
    ];
    run_code(plugin, action, compiled, given, callback);
  }
}

/** What the app's server needs to run the code, and how a phone takes the outcome. */
function server_half(
  plugin: ThirdPartyPluginWrapper,
  { display, fields, code = {}, ...record }: PluginActionRecord,
): Partial<ActionDefinition> {
  // An empty package counts as unused whatever `package_used` says, and then no hash is given
  // either.
  const package_used = code.package_status === 'empty' ? false : code.package_used;
  const get_type = (action: Action) => return_ktype(action, record);
  return {
    server_method: 'custom_plugin_code',
    code: code.server?.fn,
    package: code.package?.fn,
    package_used,
    package_hash: package_used ? code.package_hash : undefined,
    node_version: plugin.raw.meta_data?.sa_node_version,
    plugin_api_version: plugin.get_plugin_api_version(),
    // The server's code reads its properties by name too, so the keys are replaced here as they
    // are for code that runs on the phone.
    _transform_properties: (properties, action) =>
      get_action_properties_with_custom_keys(action, properties, fields, plugin.pv),
    return_ktype: get_type,
    // The evaluated properties are ignored here: the context is asked for the outcome by the
    // action alone.
    run(action, _properties, context, callback) {
      context.get_server_outcome(action, (failure, result) => {
        if (failure != null) {
          // Whatever the server gave as its failure becomes an error that names this action.
          const more = { pluginservice_action: display, action };
          callback(ensure_kestro_error(failure).extend(more));
          return;
        }
        callback(null, result);
        // Printing comes after the callback and may wait for data, so it doesn't hold up the
        // workflow.
        if (plugin.is_testing() && result) print(`Result of ${display}`, get_type(action), result);
      });
    },
  };
}

/** For the plugin's author, in the console. */
function print(title: string, type: ReturnType<typeof return_ktype>, result: AuthorValue): void {
  // Reading the result as a plain object may meet data that is still loading. Where that gives
  // null or undefined, the result is printed as it came.
  run_once(TIMEOUT, () => type.get_JS_object(result) ?? result).callback((failure, value) => {
    if (failure != null) log(failure);
    else console.log(title, value);
  });
}
