/** What services are built of whose calls stand in definitions: the API connector, and plugins. */
export { APIConnectorStructValue } from '@/external/values/APIConnectorStructValue';
export { get_ktypes_from_call } from '@/external/values/get_ktypes_from_call';
export * from './auth_params';
export * from './authenticators';
export { BaseAPIConnector } from './BaseAPIConnector';
export { find_between_characters } from './regex_utilities';
export * from './request_generation';
export { sanitize_url } from './sanitize_url';
export { xml_to_json } from './xml';
