import { type ComponentType, useMemo } from 'react';
import * as toolkit from 'react-native';
import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { owner_error } from '@/logger';
import { opacity_style } from '@/native/style_hooks';
import { get_packages } from '@/services/shared/plugin_getter';
import { ensure_kestro_error } from '@/u/shared/errors';
import { ErrorBoundary } from '../ErrorBoundary';
import { useWatcher } from '../hooks/watchers';
import type { NativeComponent } from '../nativeComponentRegistry';
import { background_style, ElementBackground, useBackgroundData } from '../styles/backgrounds';
import { border_style } from '../styles/borders';
import { ElementView, element_look } from '../styles/element_look';
import { placement_style } from '../styles/layoutHooks';
import type { StyleRule } from '../styles/rules';

/** What the plugin's code made of an instance when it registered. */
type PluginInstance = ElementInstance & {
  rn_component?: (toolkit: object) => ComponentType<AuthorValue>;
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
  const { E } = instance.element;
  const properties: AuthorValue = useWatcher(
    () =>
      E.get_properties_object?.(instance, {
        recursion_checker: instance.is_getting_property ?? false,
      }),
    [instance],
  );
  const PluginComponent = useMemo(() => instance.rn_component?.(toolkit), [instance]);
  const context = useMemo(
    (): AuthorValue => ({
      ...E.get_context_object?.({ instance }),
      libraries: Object.assign(get_packages(), globalThis.plugin_context),
    }),
    [instance, E],
  );
  const background = useBackgroundData(instance);
  const is_whole = E.get_context_object && E.get_properties_object && E.get_instance_object;
  if (!PluginComponent || !is_whole) {
    return (
      <toolkit.View>
        <toolkit.Text>No plugin found</toolkit.Text>
      </toolkit.View>
    );
  }
  return (
    <ElementView instance={instance} look={framed_look}>
      {background && <ElementBackground data={background} />}
      <ErrorBoundary tries={[instance, properties]} on_error={(error) => tell(instance, error)}>
        <PluginComponent
          {...(properties ?? nothing_yet)}
          instance={E.get_instance_object?.(instance)}
          context={context}
        />
      </ErrorBoundary>
    </ElementView>
  );
};

function tell({ element }: ElementInstance, thrown: unknown): void {
  owner_error('Error drawing a plugin element', {
    display: `The plugin element "${element.get_name(true)}" could not be drawn`,
    error: ensure_kestro_error(thrown),
    element_id: element.id(),
  });
}
