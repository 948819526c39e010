import { registered_elements } from '@/core/core_elements/core_elements_utilities/element_registry';
import type { StoredJSON } from '@/lang/contracts/values';
import { load_element_definition } from '@/lang/elements/definition';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { get_static } from '@/lang/expressions/static_values';
import { S } from '@/lang/json/shrinks';
import { or_throw } from '@/lib';
import { is_record } from '@/u/shared/k_object';

const typed_types = ['Input', 'MultiLineInput', 'WebView'];

/** By what is stored of views and reusable elements. */
const known = new WeakMap<object, boolean>();

/**
 * Whether the keyboard may come up for the element, or for something in it. It reads what is stored: to
 * make a node for each element of a view takes longer than to draw what is first seen of it.
 */
export const is_typed_in = ({ json }: GenericElement): boolean => takes_text_within(json._raw());

function takes_text_within(stored: StoredJSON): boolean {
  if (!is_record(stored)) return false;
  let answer = known.get(stored);
  if (answer === undefined) {
    // For a reusable element that holds itself.
    known.set(stored, false);
    answer = takes_text(stored);
    known.set(stored, answer);
  }
  return answer;
}

function takes_text(stored: StoredJSON): boolean {
  const type = stored[S.type];
  if (type === 'CustomElement') {
    const id = get_static(stored[S.properties]?.[S.custom_id]);
    return takes_text_within(or_throw().app().custom_definition(id)?.json._raw());
  }
  // Of a built-in type the name tells it: the first view need not load what it doesn't draw.
  const is_typed = Object.hasOwn(registered_elements, type)
    ? typed_types.includes(type)
    : !!load_element_definition(type)?.is_mobile_plugin;
  return is_typed || Object.values(stored[S.elements] ?? {}).some(takes_text_within);
}
