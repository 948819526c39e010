/*
 * Derives the names of a type's states and messages from the flags of its definition, and puts the
 * names that the type gives itself after them. The derived lists are made once per call of
 * lists_of_flags and then shared, while a type's own names are asked for anew each time, since
 * they may depend on the element.
 */
import type { ElementDefinition } from '@/lang/contracts/element_definition';
import type { GenericElement } from '@/lang/elements/GenericElement';

type Names = string[];
type OwnNames = ((element?: GenericElement) => Names) | undefined;
type Lists = Record<'get_states' | 'get_messages' | 'get_private_messages', Names>;

const if_so = (condition: unknown, ...names: Names): Names => (condition ? names : []);

/** Worked out when they are first asked for: a first view needs those of few types. */
export function lists_of_flags(definition: ElementDefinition): () => Lists {
  let lists: Lists | undefined;
  return () => {
    // The flags are read at the first call; a later change to the definition doesn't reach the
    // lists.
    lists ??= lists_of(definition);
    return lists;
  };
}

/** What follows from the flags of a type, before what the type names itself. */
function lists_of(definition: ElementDefinition): Lists {
  const { contains_group_data, is_input, content_validated } = definition;
  // Validation counts for inputs only: the flag on another type adds neither the invalid states
  // nor display_validity.
  const is_validated = is_input && content_validated;
  return {
    get_states: [
      ...if_so(!definition.dont_add_hover_pressed, 'is_hovered', 'is_pressed', 'force_pressed'),
      ...if_so(definition.plugin_name === 'Link', 'is_link_disabled'),
      ...if_so(contains_group_data, 'group_data'),
      ...if_so(is_input, 'value'),
      ...if_so(
        is_input && definition.default_value?.('disabled') !== undefined,
        'is_input_disabled',
      ),
      ...if_so(is_input, 'value_that_is_valid', 'currently_binding'),
      ...if_so(is_input && !definition.no_is_focused, 'is_focused'),
      ...if_so(is_validated, 'display_invalid', 'is_invalid'),
    ],
    get_messages: [
      'add_tab_index',
      'scroll_to_self',
      ...if_so(contains_group_data, 'set_group_data', 'reset_group'),
      ...if_so(is_input, 'reset_input', 'set_focus'),
      ...if_so(is_validated, 'display_validity'),
      ...if_so(definition.is_file_uploader, 'cancel_upload'),
    ],
    get_private_messages: if_so(is_input, 'user_change', 'user_submit'),
  };
}

/**
 * Without own names the shared list itself is handed out, so a caller must not alter it. Own names
 * that come back undefined add nothing.
 */
export const followed_by_own =
  (lists: () => Lists, member: keyof Lists, own: OwnNames) =>
  (element?: GenericElement): Names =>
    own ? [...lists()[member], ...(own(element) ?? [])] : lists()[member];
