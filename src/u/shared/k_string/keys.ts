import { custom_type } from '@/lang/ktype_ids';
import { UnexpectedError } from '@/u/shared/errors';
import { encode_uri_component } from '@/u/shared/uri';

/** The characters that may not stand in a key. In an escaped key each is "&" and its place here. */
const illegal = ['.', '$', '#', '[', ']', '/'];

export const firebase_illegal = (text: string): boolean => /[.$#[\]/]/.test(text);

export const firebase_remove_illegal = (text: string): string => text.replace(/[.$#[\]/]/g, '_');

/** A text without illegal characters stays as it is, also when it holds "&". */
export function encode_key(text: string): string {
  if (!firebase_illegal(text)) return text;
  return text
    .replaceAll('&', '&&')
    .replace(/[.$#[\]/]/g, (character) => `&${illegal.indexOf(character) + 1}`);
}

/** Undoes `encode_key`. A text that was never encoded loses its doubled "&" all the same. */
export function decode_key(text: string): string {
  return text.replace(/&([&1-6])/g, (_, code) => (code === '&' ? code : illegal[code - 1]));
}

export function id_safe(id: string | number | null | undefined): string {
  if (!id) throw new UnexpectedError('bad id: falsy value ', { id_as_string: String(id) });
  return String(id).replace(/[.#$[\]/]/g, '__');
}

export function create_compound_key(parts: string[]): string {
  return parts.map(encode_uri_component).join('/');
}

export function create_css_class_from_label(label: string): string {
  return label.replace(/[ ']/g, '_').replaceAll('...', '_').replaceAll('.', '_').toLowerCase();
}

/** Builds a data type's id from its name; the operation of this name in `ktype_ids` undoes it. */
export function custom_type_name(name: string): string {
  return name === 'user' ? name : custom_type(name);
}
