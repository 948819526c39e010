/*
 * Runs a plugin's element code on a web page. Once the element is visible, the initialize function
 * runs until it gets through without a value that is still loading, and only then does the update
 * function begin to run in an autorun. Both get the same kind of instance and context objects, and
 * the latest pair is kept for a reset that may come at any time.
 */
import { element_hooks } from '@/core/core_elements/core_elements_utilities/element_hooks';
import type { ElementInstance } from '@/core/element_instance';
import type { PluginElementRecord } from '@/lang/contracts/plugin_definition';
import type { AuthorValue } from '@/lang/contracts/values';
import type { ThirdPartyPluginWrapper } from '@/services/shared/ThirdPartyPluginWrapper';
import { type KeyBase, run_without_catching_not_ready, WaitFor } from '@/u/shared/async/k_async';
import { run_outside } from '@/u/shared/async/reactive_state';
import { NotReadyError } from '@/u/shared/errors';
import type { ElementBuilders, PluginElementInstance } from './elements';
import { follow_touches, type Seen } from './seen_row';

/** An element of a web page. */
type WebInstance = PluginElementInstance & {
  canvas: JQuery;
  set_height(height: number, options?: { no_css_update?: boolean }): void;
};

/**
 * Has a plugin draw its element on a web page: its code begins once the element can be seen, and runs
 * again whenever something changes that it has read.
 */
export function initialize_web_element(
  { code, pv }: ThirdPartyPluginWrapper,
  record: PluginElementRecord,
  builders: ElementBuilders,
  given: ElementInstance,
): void {
  if (!given.run_mode()) return;
  const instance = given as WebInstance;
  const { element, reset_fn } = instance;
  const target = { element: instance };
  const objects = (get_seen?: () => Seen) =>
    [
      builders.get_instance_object(instance, get_seen),
      builders.get_context_object({ instance }),
    ] as const;

  // Initialize code runs once but its handlers live on, so its objects follow touches; later
  // passes of update get objects without that.
  let latest = objects(follow_touches(instance, instance.canvas[0] as HTMLElement));
  if (instance.supports_message('reset_input')) {
    // The owner is told each time that there is nothing to run.
    const reset = () => (reset_fn as NonNullable<typeof reset_fn>)(...latest);
    instance.on_message('reset_input', () => code.run_callback({}, reset));
  }

  const fits_height =
    pv.responsive_version > 0 && !element.is_responsive_v1() && !!record.can_fit_height;
  const fit_height = () => instance.canvas.css('height', 'max-content');

  function start(): void {
    // The element may have been destroyed while it waited to become visible.
    if (instance.is_destroyed()) return;
    if (fits_height) fit_height();
    when_ready(
      instance,
      () => code.run_with_error(target, () => instance.initialize_fn?.(...latest)),
      follow,
    );
  }
  function follow(): void {
    const update = code.create_run_mode_code(record.code?.update, `update (${record.display})`);
    instance.autorun(() => {
      const properties = builders.get_properties_object(instance);
      // Calling each reader here ties the autorun to all properties, even those that the update
      // code doesn't call. A reader that throws ends the pass before update begins.
      if (pv.kestro_props_as_functions) {
        for (const read of Object.values<() => AuthorValue>(properties.kestro)) read();
      }
      // A reset after this pass gets these objects, because it reads the variable only when it
      // runs.
      latest = objects();
      const [own, context] = latest;
      run_without_catching_not_ready(() =>
        code.run_with_error(target, () => update?.(own, properties, context)),
      );
    });
    if (!fits_height) return;
    // Setting the height again follows its changes; the canvas then goes back to max-content, so
    // the content still decides how high it is.
    instance.autorun(() => {
      instance.set_height(instance.current_height(), { no_css_update: true });
      fit_height();
    });
  }
  instance.wait_for_visible_lite(() => element_hooks.before_plugin_element(start));
}

/** Runs the function, again from its start for each value that is still loading, and then goes on. */
function when_ready(instance: ElementInstance, fn: () => unknown, go_on: () => void): void {
  // Asked anew on each attempt, since the element can go while a value loads.
  if (instance.is_destroyed()) return;
  try {
    run_outside(fn);
  } catch (thrown) {
    // Any other error leaves here, and go_on is never reached.
    if (!(thrown instanceof NotReadyError)) throw thrown;
    // With two values found missing one after the other, fn runs three times and go_on once.
    WaitFor(thrown.not_ready_key as KeyBase, () => when_ready(instance, fn, go_on));
    return;
  }
  // Outside of the try, so that an error in go_on can't make fn run again.
  go_on();
}
