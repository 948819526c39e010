/** Operators that definitions of elements and of data types share. */
export { get_file_messages } from './file_messages';
export { generate_JS_to_kestro_error, get_json_encode_msg } from './plain_values';
export { add_basic_element_messages, add_get_data_messages } from './state_messages';
