/** Base64 of a text's UTF-8 bytes, and back. Type ids are written with it, by the server too. */
export { decode as base64decode, encode as base64 } from 'js-base64';
