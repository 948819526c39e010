/*
 * Defines a mobile container that starts out hidden and is shown or hidden on demand. Two paths
 * meet in the definition. The show and hide handlers change the visibility of a running instance
 * and announce it with a message, while the message builder turns the snap points of one sheet
 * into messages that answer with numbers. Those messages keep the points they were built from and
 * work out a height when they are called with an instance.
 */
import type { ElementInstance } from '@/core/element_instance';
import { PaddingFields } from '@/core/property_applications/paddings';
import { ResponsiveContainer } from '@/core/property_applications/sizes';
import { Background, Border, BoxShadow, Opacity } from '@/core/property_applications/surfaces';
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { MessageSpec } from '@/lang/contracts/message';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { container_field_names, state_value_helper_for_group } from './shared/groups';
import { plain_element } from './shared/plain_element';
import { type SnapPoint, sheet_field_names, snap_height, snap_label } from './shared/sheets';
import { holds_one_list } from './shared/view_types';

const snap_message = (
  description: string,
  fn: (instance: ElementInstance) => number | undefined,
): MessageSpec => ({
  description,
  section: 'Snap Points',
  ret_ktype: 'number',
  is_client_state: true,
  // Without an instance the answer is undefined and fn is not called, so the readers passed in can
  // take their instance for granted.
  fn: (instance?: ElementInstance) => instance && fn(instance),
});

function add_specific_messages(messages: Record<string, MessageSpec>, sheet: GenericElement): void {
  // The default point lives in two static properties instead of the list of points. Shaped like a
  // listed point, it can go through the same snap_height.
  const default_point: SnapPoint = {
    snap_layout: sheet.get_static_property('default_snap_layout'),
    snap_value: sheet.get_static_property('default_snap_value'),
  };
  messages.snap_current = snap_message("'s current snap point", (instance) =>
    instance.state('snap_position'),
  );
  messages.snap_default = snap_message("'s default snap point", (instance) =>
    snap_height(instance, default_point),
  );
  // The raw property is an object whose keys are ignored here. A sheet without snap points gives
  // null or undefined, which ends as no entries.
  const points: (SnapPoint | null)[] = Object.values(sheet.property('snap_points').raw() ?? {});
  for (const point of points) {
    // The id becomes part of the message's key, so an entry that is null or has no id gets no
    // message. A point with the id abc is read through snap_abc.
    if (!point?.snap_id) continue;
    const description = `'s snap point (${snap_label(point)})`;
    messages[`snap_${point.snap_id}`] = snap_message(description, (instance) =>
      snap_height(instance, point),
    );
  }
}

function set_visible(instance: ElementInstance, value: boolean): void {
  // Written before the update is asked for, so that whatever the update reads is already the new
  // value.
  instance._is_visible_me = value;
  instance._update_visible();
}

/** Slides up from the bottom of a mobile view. */
export const Sheet: ElementDefinition = {
  ...plain_element,
  display: 'Sheet',
  category: 'containers',
  supported_platforms: 'mobile',
  contains_group_data: true,
  starts_hidden: true,
  render_when_invisible: true,
  can_have_children: true,
  can_fit_width: true,
  can_fit_height: true,
  modal: true,
  not_draggable: true,
  goes_on_document: true,
  change_cursor_style_if_clickable: true,
  is_restricted_container: holds_one_list,
  events: [],
  get_orphaned_thumbnail_width: 300,
  get_orphaned_thumbnail_height: 350,
  field_names: { ...sheet_field_names, ...container_field_names },
  defaults: {
    four_border_style: true,
    border_roundness_top: 10,
    border_roundness_right: 10,
    background_style: 'bgcolor',
    bgcolor: 'var(--color_surface_default)',
    container_layout: 'column',
  },
  property_applications: [
    new Border(),
    new BoxShadow(),
    new Background(),
    new PaddingFields(),
    new ResponsiveContainer(),
    new Opacity(),
  ],

  get_state_value: state_value_helper_for_group,
  get_messages: () => ['show_sheet', 'hide_sheet'],
  add_specific_messages,
  register(instance) {
    instance._has_been_hidden = true;
  },
  do_show(instance) {
    set_visible(instance, true);
    instance.message('show_sheet');
    // A component that is still to come presents the sheet itself.
    instance.show_on_mount = true;
  },
  do_hide(instance) {
    set_visible(instance, false);
    // Lowered before the message goes out, so a component that mounts in response to hide_sheet
    // finds the flag already down.
    instance.show_on_mount = false;
    instance.message('hide_sheet');
  },
};
