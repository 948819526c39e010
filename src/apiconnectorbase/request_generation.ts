/** Makes running calls, and their requests, out of what an author or a plugin has defined. */
export { get_call_from_raw, is_call_initialized } from './call_classes';
export { can_be_in_browser } from './can_be_in_browser';
export { get_error_message } from './error_messages';
export { generate_request_from_call_data } from './generate_request';
export { validate_header_name, validate_header_value } from './header_checks';
export { method_uses_body, methods, user_friendly_parameter_names } from './parameters';
export { add_shared_params_and_headers } from './shared_parameters';
