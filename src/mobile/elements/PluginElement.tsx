import { type ReactNode, useMemo } from 'react';
import * as toolkit from 'react-native';
import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { opacity_style } from '@/native/style_hooks';
import { get_packages } from '@/services/shared/plugin_getter';
import { TrackedComponent } from '../hooks/tracked_draw';
import { useWatcher } from '../hooks/watchers';
import type { NativeComponent } from '../nativeComponentRegistry';
import { useRoomForKeyboard } from '../scopes/KeyboardContext';
import { background_style, ElementBackground, useBackgroundData } from '../styles/backgrounds';
import { border_style } from '../styles/borders';
import { ElementView, element_look } from '../styles/element_look';
import { placement_style } from '../styles/layoutHooks';
import type { StyleRule } from '../styles/rules';

/** What the plugin's code made of an instance when it registered. */
type PluginInstance = ElementInstance & {
  rn_component?: (toolkit: object) => (properties: AuthorValue) => ReactNode;
  is_getting_property?: AuthorValue;
};

/** A plugin element has the standard styles whose properties its author has switched on. */
const when_used = (field: string, rule: StyleRule): StyleRule => ({
  get: (instance) =>
    instance.element.E.field_names && field in instance.element.E.field_names
      ? rule.get(instance)
      : {},
});
const framed_look = element_look(
  when_used('min_width_css', placement_style),
  when_used('bgcolor', background_style),
  when_used('bgcolor', opacity_style),
  when_used('border_style', border_style),
);

const nothing_yet = { kestro: {} };

/** Draws what a plugin's own code makes of its element. */
export const PluginElement: NativeComponent = ({ instance }: { instance: PluginInstance }) => {
  useRoomForKeyboard();
  const { E } = instance.element;
  const properties: AuthorValue = useWatcher(
    () =>
      E.get_properties_object?.(instance, {
        recursion_checker: instance.is_getting_property ?? false,
      }),
    [instance],
  );
  const made = useMemo(() => make_component(instance), [instance]);
  const background = useBackgroundData(instance);
  if (!made || !E.get_properties_object) {
    return (
      <toolkit.View>
        <toolkit.Text>No plugin found</toolkit.Text>
      </toolkit.View>
    );
  }
  const { component, context, key } = made;
  // Its look knows nothing of the layer, and its code may draw anything: no phone may dissolve it.
  return (
    <ElementView collapsable={false} instance={instance} look={framed_look}>
      {background && <ElementBackground data={background} />}
      <TrackedComponent
        key={key}
        component={component}
        get_properties={() => ({
          ...(properties ?? nothing_yet),
          instance: E.get_instance_object?.(instance),
          context,
        })}
        dependencies={[properties]}
        on_error={(failure) => E.report_code_failure?.(instance, failure)}
      />
    </ElementView>
  );
};
PluginElement.looks = [framed_look];

let count = 0;

/** Each instance has a component of its own, with a state of its own. */
function make_component(instance: PluginInstance) {
  const { get_context_object, get_instance_object } = instance.element.E;
  const component = instance.rn_component?.(toolkit);
  if (!component || !get_context_object || !get_instance_object) return undefined;
  const context: AuthorValue = get_context_object({ instance, is_mobile: true });
  // What the host has brought is for the plugins to come, too.
  for (const packages of [get_packages(), context.libraries]) {
    Object.assign(packages, globalThis.plugin_context);
  }
  return { component, context, key: count++ };
}
