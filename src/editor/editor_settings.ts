/*
 * Keeps the author's preferences as one JSON record in localStorage and hands them out as reactive
 * values. The first reading of a setting makes a box from the stored value or the default, and
 * later readings share that box. Writing updates the record first and then the box, if there is
 * one. When no record exists yet, the old cookie is taken over.
 */
import { eraseCookie, local_storage_get, local_storage_put, readCookie } from '@/u/client_storage';
import { BoxClass } from '@/u/shared/async/autorun';
import { UnexpectedError } from '@/u/shared/errors';
import { is_plain_record, own } from '@/u/shared/k_object';

/** The author's preferences, which this browser keeps for all apps. Null stands for the default. */
const defaults = {
  show_short_videos: false,
  show_long_property_editor: { status: true, manually_changed: false },
  snap_mode: 'edge',
  show_grid: false,
  show_gutter: true,
  show_lines: true,
  grid_step: 60,
  grid_color: 'rgba(210, 210, 210, 0.50)',
  gutter_step: 20,
  gutter_color: 'rgba(210, 210, 210, 0.20)',
  start_gutter: true,
  show_borders: false,
  border_color: 'rgba(220, 220, 220)',
  xray_mode: false,
  lock_propeditor: false,
  show_visual_indicators: true,
  show_distances: true,
  distance_color: 'rgba(255, 0, 0)',
  only_show_hidden: false,
  show_release: true,
  show_collaboration_arrows: true,
  show_element_thumbnails: true,
  dark_mode: false,
  elements_tree_height: null as number | null,
  elements_tree_width: 250,
  ai_page_entrypoint_dismissed: false,
  ai_generated_apps_previewed: [] as string[],
  ai_generated_apps_welcomed: [] as string[],
  ai_chat_popup_position: { left: 80, top: 200, width: 480, height: 600 },
  search_palette_position: { left: 400, top: 200, width: 300, height: 450 },
  workflow_tree_width: 265,
  backend_workflow_tree_width: 265,
  workflow_display_mode: 'default',
  fe_workflow_group_by_type: 'By Folder',
  be_workflow_group_by_type: 'By Folder',
  fe_workflow_view_type: 'List View',
  be_workflow_view_type: 'List View',
  fe_workflow_show_conditions: true,
  be_workflow_show_conditions: true,
};

type Settings = typeof defaults;
type Setting = keyof Settings;

const KEY = 'kestro_editor_settings';

/** The key is in no list of those that may be written, so the check is passed over. */
function stored_settings(): Record<string, unknown> {
  const stored = local_storage_get(KEY, true);
  // Only null leads on to the cookie; a stored value that is no record counts as empty.
  if (stored !== null) return is_plain_record(stored) ? stored : {};
  const settings = from_cookie();
  // Stored even when empty, so that the next call finds a record and doesn't turn to the cookie
  // again.
  store(settings);
  return settings;
}

const store = (settings: object) => local_storage_put(KEY, settings, false, false, true);

/** Where the preferences were kept before. */
function from_cookie(): Record<string, unknown> {
  const text = readCookie(KEY);
  // Erased before parsing, so a damaged cookie goes away too.
  eraseCookie(KEY);
  try {
    const settings: unknown = JSON.parse(text || '{}');
    return is_plain_record(settings) ? settings : {};
  } catch {
    return {};
  }
}

const boxes = new Map<Setting, BoxClass<unknown>>();

/** Reactive. Another tab's changes are seen after the next loading of the page. */
export function get_setting<S extends Setting>(name: S): Settings[S] {
  // Asks for own keys, so an inherited name such as "toString" throws as well.
  if (!Object.hasOwn(defaults, name)) {
    throw new UnexpectedError(`Missing default for editor settings ${name}`);
  }
  let box = boxes.get(name);
  if (!box) {
    // A stored null falls back to the default, whereas a stored false or 0 is kept.
    box = new BoxClass<unknown>(own(stored_settings(), name) ?? defaults[name]);
    boxes.set(name, box);
  }
  return box.get() as Settings[S];
}

export function write<S extends Setting>(name: S, value: Settings[S] | null): void {
  // The record is read anew, so settings that another tab has written meanwhile are kept. Null is
  // stored as such.
  store({ ...stored_settings(), [name]: value });
  // Readers never get the null: after write('grid_step', null) an existing box holds 60. Without a
  // box, the next get_setting reads the record.
  boxes.get(name)?.set(value ?? defaults[name]);
}
