import { run_element_workflow } from '@/core/core_elements/core_elements_utilities/element_workflows';
import { run_auto_binding } from '@/core/core_elements/shared/inputs/auto_binding';
import type { ElementInstance } from '@/core/element_instance';
import type { PluginElementRecord } from '@/lang/contracts/plugin_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { owner_error } from '@/logger';
import type { ThirdPartyPluginWrapper } from '@/services/shared/ThirdPartyPluginWrapper';
import { run_once } from '@/u/shared/async/autorun';
import { get_or_make } from '@/u/shared/get_or_make';
import { convert_from_js_to_kestro } from './from_code';
import { is_still_there, type Seen, see } from './seen_row';
import { add_upload } from './upload_queue';

/** What code keeps with an element, for as long as that lives. */
const kept = new WeakMap<ElementInstance, Record<string, AuthorValue>>();

/** An element with a node of the document. */
type WithCanvas = ElementInstance & {
  canvas?: JQuery;
  set_height(height: number): void;
};

/**
 * What code can do with its element. What it tells late is meant for what the element stood for when the
 * code was given this, unless `get_seen` knows better.
 */
export function make_instance_object(
  plugin: ThirdPartyPluginWrapper,
  record: PluginElementRecord,
  instance: ElementInstance,
  get_seen = as_seen_now(instance),
): AuthorValue {
  const { code, name: plugin_name, pv, raw } = plugin;
  const target = { element: instance };
  const node = instance.element.E.is_mobile_plugin ? undefined : (instance as WithCanvas);
  const uses_wrapper = !!raw.dependencies?.use_document_wrapper;
  const tell = (message: string, display: string) =>
    owner_error(message, { display, element_instance: instance });

  const members: AuthorValue = {
    data: get_or_make(kept, instance, () => ({})),

    publishState(name: string, value: AuthorValue) {
      const [id, state] =
        Object.entries(record.states ?? {}).find(([, one]) => one.name === name) ?? [];
      if (!id || !state) {
        tell('state is not defined in the plugin', `State ${name} is not defined in the plugin`);
        return;
      }
      if (!state.value) {
        tell('state does not have defined value', `State ${name} does not have a defined value`);
        return;
      }
      code.run_with_error(target, () => {
        const converted = convert_from_js_to_kestro(value, instance, state.value, state.is_list);
        if (converted) instance.state(id, converted.value);
      });
    },

    triggerEvent(name: string, callback?: AuthorValue) {
      const [id] = Object.entries(record.events ?? {}).find(([, one]) => one.name === name) ?? [];
      if (!id) {
        tell('event is not defined in the plugin', `Event ${name} is not defined in the plugin`);
        return;
      }
      if (!is_still_there(instance, get_seen())) return;
      const event_type = `${plugin_name}-${id}`;
      const run = run_element_workflow(instance, event_type, null, null, undefined, true);
      if (!callback) return;
      run?.callback((...outcome) => code.run_callback(target, () => callback(...outcome)));
    },
  };

  if (node) {
    members.canvas = uses_wrapper ? node.canvas : node.canvas?.[0];
    if (uses_wrapper) members.documentWrapper = $;
    if (!pv.responsive_version) {
      members.setHeight = (height: AuthorValue) => {
        if (typeof height === 'number' && height >= 0) node.set_height(height);
        else {
          const text = 'Trying to set a negative or non-number height';
          tell(text, `${text}: ${height}`);
        }
      };
    }
  }

  if (!record.add_is_visible) {
    const set_visible = (is_visible: boolean) => {
      node?.canvas?.css('display', is_visible ? 'block' : 'none');
      instance._is_visible_me = is_visible;
      instance._update_visible();
    };
    members.show = () => set_visible(true);
    members.hide = () => set_visible(false);
  }

  if (record.support_autobinding && record.autobinding_value) {
    members.publishAutobinding = (value: AuthorValue) => {
      const { autobinding_value: type, autobinding_is_list: is_list } = record;
      code.run_with_error(target, () => {
        const converted = convert_from_js_to_kestro(value, instance, type, is_list);
        if (converted) run_auto_binding(instance, converted.value, true, get_seen().target);
      });
    };
  }

  if (record.add_large_file_upload_properties) {
    members.canUploadFile = (file?: File) => !!file && file.size <= largest_upload(instance);
    members.uploadFile = (
      file?: File,
      callback?: AuthorValue,
      attach_to?: AuthorValue,
      progress?: AuthorValue,
    ) => {
      if (!file) return;
      add_upload(plugin_name, {
        instance,
        file,
        attach_to,
        callback: (...outcome) => code.run_callback(target, () => callback?.(...outcome)),
        progress: (fraction) => code.run_callback(target, () => progress?.(fraction)),
      });
    };
  }
  return members;
}

function as_seen_now(instance: ElementInstance): () => Seen {
  const seen = see(instance);
  // The next thing was about to come: it may be in sight by now.
  return () => (seen.target?.is_in_doubt ? { ...seen, target: see(instance).target } : seen);
}

const MEGABYTE = 1_000_000;
/** Seconds. */
const TIMEOUT = 30;

/** In bytes. Code asks when somebody has chosen a file: what is still unknown then allows none. */
function largest_upload(instance: ElementInstance): number {
  const limit = run_once(TIMEOUT, () =>
    evaluate_property(instance, 'file_upload_condition')
      ? evaluate_property(instance, 'max_size') * MEGABYTE
      : -1,
  ).inspect();
  return limit.state === 'fulfilled' ? (limit.value ?? -1) : -1;
}
