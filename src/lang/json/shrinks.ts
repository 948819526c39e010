import * as logger from '@/logger';
import { optional_pause } from '@/u/shared/async/k_fiber';

/*
 * The definition is stored with short keys: "%" and a code for each key below. Any other key that
 * begins with "%" gets one more, so that every key can be told from a code.
 */

/** Stored keys by their long names, also for code that reads stored values directly. */
export const S = {
  __initialized: '%in',
  action: '%ak',
  action_id: '%ai',
  additional_values: '%av',
  after: '%af',
  app_path: '%ap',
  args: '%a',
  backdrop: '%bd',
  background_gradient_direction: '%b4',
  background_gradient_from: '%bgf',
  background_gradient_to: '%bgt',
  background_image: '%bgi',
  background_style: '%bas',
  bgcolor: '%bgc',
  bggcolor: '%bg2',
  bind: '%bi',
  body: '%b3',
  bold: '%b',
  border_color: '%bc',
  border_roundness: '%br',
  border_style: '%bos',
  border_width: '%bw',
  boxshadow_blur: '%bsb',
  boxshadow_color: '%bsc',
  boxshadow_horizontal: '%bh',
  boxshadow_spread: '%bsp',
  boxshadow_style: '%bs',
  boxshadow_vertical: '%bv',
  center_background: '%cb',
  changes: '%cs',
  choices: '%ch',
  columns: '%c5',
  condition: '%c',
  constraint_type: '%c2',
  constraints: '%co',
  content: '%c1',
  content_format: '%cf',
  contents: '%ct',
  current_parent: '%cp',
  custom_id: '%ci',
  data_source: '%ds',
  default: '%d1',
  default_name: '%dn',
  deleted: '%del',
  descending: '%d2',
  description: '%d3',
  display: '%d',
  display_sender_name: '%d7',
  element_definitions: '%ed',
  element_id: '%ei',
  element_name: '%e4',
  element_type: '%et',
  elements: '%el',
  email: '%em',
  email_address: '%ea',
  entries: '%e',
  event: '%e1',
  event_name: '%en',
  fields: '%f3',
  floating: '%f7',
  floating_reference: '%3f',
  font_alignment: '%fa',
  font_color: '%fc',
  font_face: '%f',
  font_size: '%fs',
  formatting_type: '%ft',
  from: '%fr',
  group_type: '%gt',
  height: '%h',
  html: '%ht',
  icon: '%9i',
  icon_color: '%ic',
  image_hover: '%ih',
  image_normal: '%i9',
  image_pressed: '%ip',
  initial_values: '%i2',
  is_visible: '%iv',
  italic: '%i',
  key: '%k',
  label: '%lab',
  left: '%l',
  letter_spacing: '%ls',
  limit_number_of_characters: '%0l',
  line_height: '%lh',
  linktype: '%1l',
  list_id: '%li',
  mandatory: '%1m',
  margintop: '%mt',
  meta_description: '%md',
  name: '%nm',
  name_has_been_changed: '%n0',
  next: '%n',
  open_in_new_tab: '%o9',
  padding_horizontal: '%ph',
  padding_vertical: '%pv',
  page: '%pa',
  page_item_type: '%pet',
  pages: '%p3',
  password: '%pw',
  password2: '%p2',
  placeholder: '%ps',
  poststripeauth: '%p8',
  properties: '%p',
  readable_field: '%rf',
  repeat_background_horizontal: '%rbh',
  repeat_background_vertical: '%rbv',
  require_confirm: '%rc',
  rows: '%rs',
  separator_color: '%sc',
  separator_style: '%ss',
  separator_width: '%sw',
  sort_field: '%sf',
  states: '%s',
  stretch_or_rescale: '%2f',
  stripe_height: '%sh',
  stripes: '%st',
  style: '%s1',
  subject: '%su',
  tabs: '%ts',
  terms: '%tz',
  text: '%3',
  textshadow: '%tes',
  textshadow_blur: '%tsb',
  textshadow_color: '%tsc',
  textshadow_horizontal: '%tsh',
  textshadow_vertical: '%tsv',
  thing_type: '%tt',
  title: '%t1',
  to_change: '%tc',
  top: '%t',
  type: '%x',
  type_to_find: '%t5',
  underline: '%u',
  useiframe: '%u2',
  user_name: '%un',
  value: '%v',
  vertical_centering: '%vc',
  width: '%w',
  word_spacing: '%ws',
  workflows: '%wf',
  zindex: '%z',

  // Never shrunk.
  provider: 'provider',
  actions: 'actions',
  val: 'val',
  id: 'id',
  _id: '_id',
  value_id: 'value_id',
} as const;
// Keys are the author's: "constructor" is an ordinary one.
Object.setPrototypeOf(S, null);

const stored_keys: Readonly<Record<string, string>> = S;
const long_keys = new Map<string, string>();
for (const key of Object.keys(stored_keys)) long_keys.set(stored_keys[key] as string, key);

/** The stored form of a long key; what is no text stays as it is. */
export function shrink(key: string): string;
export function shrink<T>(key: T): T;
export function shrink(key: unknown): unknown {
  if (typeof key !== 'string') return key;
  return stored_keys[key] ?? (key.startsWith('%') ? `%${key}` : key);
}

/** Takes keys of either form. */
export function shrink_again(key: string): string {
  return stored_keys[key] ?? key;
}

export function expand(key: string): string;
export function expand<T>(key: T): T;
export function expand(key: unknown): unknown {
  if (typeof key !== 'string' || !key.startsWith('%')) return key;
  return long_keys.get(key) ?? key.slice(1);
}

const each_segment = (path: string, convert: (key: string) => string) =>
  path.split('.').map(convert).join('.');

export const shrink_path = (path: string): string => each_segment(path, shrink);
export const expand_path = (path: string): string => each_segment(path, expand);

/** A copy of the tree with its keys in stored form. */
export function shrink_object<T>(value: T, depth = 0): T {
  return convert(value, shrink, depth, report_class) as T;
}

/** A copy of the tree with long keys. */
export function expand_object<T>(value: T, depth = 0): T {
  return convert(value, expand, depth) as T;
}

function convert(
  value: unknown,
  convert_key: (key: string) => string,
  depth: number,
  check?: (value: object) => void,
): unknown {
  if (depth % 3 === 2) optional_pause();
  if (typeof value !== 'object' || value === null) return value;
  const is_list = Array.isArray(value);
  if (!is_list) check?.(value);
  // A plain loop, since the engine's stack bounds how deep a value may go.
  const converted: unknown[] = [];
  for (const item of is_list ? value : Object.values(value)) {
    if (converted.length % 10 === 0) optional_pause();
    converted.push(convert(item, convert_key, depth + 1, check));
  }
  if (is_list) return converted;
  const keys = Object.keys(value);
  return Object.fromEntries(keys.map((key, at) => [convert_key(key), converted[at]]));
}

function report_class(object: object): void {
  const prototype = Object.getPrototypeOf(object);
  // The second test lets records of another page or worker pass.
  if (prototype === null || Object.getPrototypeOf(prototype) === null) return;
  logger.warn('Shrinking a non-simple object', { object, type: object.constructor?.name });
}
