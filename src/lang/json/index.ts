export { EmptyJSON, JSONBase } from './JSONBase';
export { escape_app_json_key, raw_to_child_names, unescape_app_json_key } from './json_keys';
export { RuntimeJSON } from './RuntimeJSON';
export { VirtualJSON } from './VirtualJSON';
