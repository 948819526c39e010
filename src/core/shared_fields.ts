/*
 * Returns property rows as arrays of EditorField objects for input binding, content containers,
 * page links, common input settings and groups. Values such as the bound type or an option set are
 * worked out when a builder runs, while the functions in condition, click_cb and value_setter run
 * later. The rest keeps a declared content type in step with its data: a message function compares
 * the two and words the problem, and a matching setter writes the correction. Those writes share
 * one helper that sets a property and then commits.
 */
import { EditorType } from '@/constants/editor_types';
import { displayableInListKtypes } from '@/editor/dropdown_sets';
import { type EditedElement, editor_lib } from '@/editor/host';
import type { Condition, EditorField, IssueMessage } from '@/lang/contracts/fields';
import type { KtypeObject } from '@/lang/contracts/ktype';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Root } from '@/lang/elements/Root';
import type { Expression } from '@/lang/expressions/Expression';
import { kestro_null } from '@/lang/ktype_ids';
import * as ktypes from '@/lang/ktypes';
import type { CustomType } from '@/lang/types/CustomType';
import { own } from '@/u/shared/k_object';
import { get_element_autobind_type, is_in_single_row } from './autobind_type';
import { is_responsive_v1_or_higher } from './property_applications/margins';
import {
  list_type_message,
  may_declare,
  type_message,
  without_list,
  yielded_type,
  yields_api_result,
} from './type_messages';

export { get_element_autobind_type, is_responsive_v1_or_higher };

/* Rows of the editor's property panel that many definitions have in common. */

const INPUT_CONTENT = 'InputContent';
const { CheckBox, Dropdown, Basic, Label, ShortText, StaticText, ObjectList } = EditorType;

const whole = (section: string) => ({ section, short_caption: false });
/**
 * Coerces to a boolean, so an unset property counts as off.
 */
const is_on = (element: GenericElement, name: string): boolean =>
  !!element.get_static_property(name);

export const is_responsive_v0 = (element: GenericElement): boolean =>
  !is_responsive_v1_or_higher(element);

// An input that writes to the thing around it.

const NO_TYPE =
  'The parent element and the page have no type of content or it is not modifiable. Click here to edit it.';

/**
 * A mobile root gets no rows. The type, the bound field and the warning are read once here and
 * captured, while auto_binding and the alert checkbox are read from the node whenever a condition
 * runs. After the type or the bound field changes, the rows have to be built again for the field
 * list and both labels to follow.
 */
export function get_binding_properties(
  element: GenericElement,
  allowed_types?: string[] | null,
  section = INPUT_CONTENT,
): EditorField[] {
  if (element.root_is_mobile()) return [];
  const type = get_element_autobind_type(element);
  const bound_field: string | null = element.get_static_property('bind_field');
  // Without a type there is no warning, so the label about a missing type and the one about
  // privacy rules can't both show.
  const warning = type ? get_privacy_warning_caption(type, bound_field) : undefined;
  const pretty = whole(section);
  const binds = (node: GenericElement) => is_on(node, 'auto_binding');
  // The rows appear in steps: the field and the alert checkbox need a binding with a type, and the
  // alert with its message also needs that checkbox on.
  const binds_field = (node: GenericElement) => binds(node) && !!type;
  const alerts = (node: GenericElement) => binds_field(node) && is_on(node, 'show_alert_on_sucess');
  return [
    {
      name: 'auto_binding',
      caption: "Enable auto-binding on parent element's thing",
      editor: CheckBox,
      condition: (node: GenericElement) => !is_in_single_row(node),
      pretty,
    },
    {
      name: 'information',
      editor: Label,
      label_text: type ? '' : NO_TYPE,
      click_cb: () => edit_content_type(element),
      condition: (node: GenericElement) => binds(node) && !type,
      pretty,
    },
    {
      name: 'bind_field',
      caption: 'Field to modify',
      editor: Dropdown,
      set: type ? writeable_fields(type, allowed_types) : undefined,
      condition: binds_field,
      pretty,
    },
    {
      name: 'information',
      editor: Label,
      label_text: warning ?? '',
      // The handler is attached even when there is no type, hence the test before opening the
      // rules.
      click_cb: () => type && show_privacy_rules(type),
      condition: (node: GenericElement) => binds(node) && !!warning,
      pretty,
    },
    {
      name: 'show_alert_on_sucess',
      caption: 'Show an alert on success',
      editor: CheckBox,
      condition: binds_field,
      pretty,
    },
    {
      name: 'alert_element',
      caption: 'Alert to show',
      editor: Dropdown,
      set: new (editor_lib().sets.get_set('PageElementsByType'))(element, ['Alert']),
      condition: alerts,
      pretty,
    },
    {
      name: 'alert_message',
      caption: 'Alert message',
      editor: ShortText,
      condition: alerts,
      pretty,
    },
  ];
}

/**
 * Null or undefined for allowed_types means no restriction, but an empty array is still a list and
 * leaves no field. With ['text'], a field stays when its type id is exactly 'text'.
 */
function writeable_fields(type: string, allowed_types?: string[] | null) {
  const { sets } = editor_lib();
  const fields = new (sets.get_set('CustomFields'))({ ktype_name: type, field_kind: 'writeable' });
  if (!allowed_types) return fields;
  const of_allowed_type = (name: string) =>
    allowed_types.includes(custom_type(type)?.field(name).ktype() ?? '');
  return new (sets.get_set('Filtered'))(fields, of_allowed_type);
}

/** Leads to the element whose type of content the input would take. */
function edit_content_type(element: GenericElement): void {
  const parent = element.parent();
  // The parent qualifies by having group_type among its field names, even if no value is set yet.
  // Otherwise the root is the target, which also covers an element without a parent.
  const is_declared_there = parent && own(parent.E.field_names, 'group_type');
  const target = is_declared_there ? parent : element.root();
  if (!target) return;
  const { design_tab } = editor_lib();
  // With no current canvas the selection is skipped, but the target still becomes the edited
  // element.
  design_tab.current_editor_canvas()?.select(target, 'overwrite');
  design_tab.set_edited_element(target);
}

/**
 * Null when the id has no custom type behind it, so callers chain with ?. or test the result.
 */
const custom_type = (id: string): CustomType | null => ktypes.get(id).custom_type();

/**
 * Opens the role called everyone; without a custom type or such a role the click does nothing.
 */
function show_privacy_rules(type: string): void {
  const role = custom_type(type)?.privacy_role('everyone');
  if (role) editor_lib().show_privacy_role(role);
}

/** Whether no rule lets anybody change the field by way of an input. */
export function should_display_privacy_warning_caption(
  type: string,
  field: string | null | undefined,
): boolean {
  // An empty field name, a type that isn't custom and a field that doesn't exist all give false,
  // as there is no field to warn about.
  const owner = custom_type(type);
  if (!field || !owner?.field(field).exists()) return false;
  // One role that has auto_binding on and lists the field is enough to silence the warning. If
  // role A lists the field with auto_binding off, and role B has it on but doesn't list the field,
  // neither passes and the result is true. A type with no roles also gives true, since some is
  // false on an empty list.
  return !owner.privacy_roles().some((role) => {
    const { auto_binding, binding_fields } = role.get_permissions();
    // A stored list is a record by position, with its length.
    return !!auto_binding && Object.values(binding_fields ?? {}).includes(field);
  });
}

export function get_privacy_warning_caption(
  type: string,
  field: string | null | undefined,
): string | undefined {
  // The test for an empty field is also made inside the call; repeating it here narrows the type
  // to a string for the lookup below.
  if (!field || !should_display_privacy_warning_caption(type, field)) return undefined;
  const display = custom_type(type)?.field(field).display();
  return `You want this input to modify a thing of type ${ktypes.get(type).display()} and the field ${display}, but there are no privacy rules that let any users do this. Click here to get to the Privacy section of the Data tab.`;
}

// A container with content.

export const container_fields = (container: GenericElement): EditorField[] => [
  {
    name: 'group_type',
    caption: 'Type of content',
    editor: Dropdown,
    optional: true,
    set: displayableInListKtypes(),
    segment_event: true,
    pretty: whole('GroupType'),
  },
  {
    name: 'data_source',
    caption: 'Data source',
    editor: Basic,
    optional: true,
    ktype: container.get_static_property('group_type') ?? kestro_null,
    pretty: whole('GroupType'),
    value_setter: {
      generate_message: (property) =>
        get_generate_message_group_elements(container, property, 'setting'),
      // The container is passed twice because here it both declares the type and holds the data
      // source.
      property_modifier: (property) =>
        set_group_type_group_elements(container, container, property),
      no_need_to_show_message: () => no_need_to_show_message_container_elements(container),
    },
  },
];

const content_type_of = (element: GenericElement) => `${element.get_name()}'s content type`;

/**
 * An unset property falls back to kestro_null, so callers compare against a type object instead of
 * a missing value.
 */
const declared_type = (element: GenericElement, name: string): KtypeObject =>
  ktypes.get(element.get_static_property(name) ?? kestro_null);

/** A thing where another is declared, or a list of what is declared where one belongs. */
function find_mismatch(container: GenericElement, property: Expression) {
  // Say the container declares User. An expression yielding a User sets no flag, a compound type
  // Order that doesn't match sets is_other_thing, and a list of Users sets is_list_of_declared. A
  // list of Orders sets neither, because is_other_thing excludes lists and the inner id differs.
  // When no type is yielded, both flags are falsy.
  const actual = yielded_type(property);
  const declared = declared_type(container, 'group_type');
  const is_list = !!actual?.is_list();
  // The direction matters: the actual type is asked whether it matches the declared one, not the
  // reverse.
  const is_other_thing =
    actual && !is_list && ktypes.compound(actual) && !actual.matches(declared.id());
  // Inner types are compared by exact id, not through matches.
  const is_list_of_declared = is_list && actual?.inner()?.id() === declared.id();
  return { actual, declared, is_other_thing, is_list_of_declared };
}

/**
 * The list case comes first and skips may_declare, because its remedy changes the data expression
 * and leaves the declaration alone. For another thing, a message needs may_declare to accept the
 * new type. Undefined means there is nothing to report.
 */
export function get_generate_message_group_elements(
  container: GenericElement | null | undefined,
  property: Expression,
  verb: string,
): IssueMessage | undefined {
  if (!container) return undefined;
  const { actual, declared, is_other_thing, is_list_of_declared } = find_mismatch(
    container,
    property,
  );
  if (is_list_of_declared) {
    const display = declared.display();
    return {
      message: `The data you're displaying is a list of ${display}s, while it should be a single ${display}.`,
      button_caption: 'Click to use the first item of this list',
    };
  }
  if (!actual || !is_other_thing || !may_declare(container, 'group_type', actual)) return undefined;
  return type_message({ subject: content_type_of(container), declared, verb, actual });
}

/** `holder` is the node that holds the data: the container, or one of its states. */
export function set_group_type_group_elements(
  container: GenericElement,
  holder: GenericElement,
  property: Expression,
): unknown {
  // The mismatch is worked out again from the property, so no result has to be carried over from
  // the message function. The list remedy is written to the holder's own data_source, while a new
  // type goes to the container, where group_type is declared. Without a mismatch nothing is
  // written and undefined is returned.
  const { actual, is_other_thing, is_list_of_declared } = find_mismatch(container, property);
  if (is_list_of_declared) {
    const expression = holder.property('data_source').raw();
    let last = expression;
    // The steps of an expression are linked through next, and the new one goes at the tail so that
    // it acts on the finished result: A, B becomes A, B, first_element. Setting next on the head
    // instead would drop the steps after it.
    while (last.next) last = last.next;
    last.next = { type: 'Message', name: 'first_element' };
    return write(holder, 'data_source', expression);
  }
  return actual && is_other_thing ? write(container, 'group_type', actual.id()) : undefined;
}

/**
 * The value is set before the commit so that the commit covers it, and the commit's result goes
 * back to the caller. The cast only satisfies the compiler: the element passed in must have a
 * commit method at run time.
 */
function write(element: GenericElement, name: string, value: AuthorValue): unknown {
  element.set_property(name, value);
  return (element as EditedElement).commit();
}

export function get_generate_message_list_elements(
  element: GenericElement,
  property: Expression,
  /** The name of the property that declares the type of the items. */
  declaring: string,
  subject: string,
  verb: string,
): IssueMessage | undefined {
  // Handed on as stored, possibly unset, without the kestro_null fallback that declared_type
  // applies.
  const declared_id = element.get_static_property(declaring);
  return list_type_message({ property, declared_id, declaring, owner: element, subject, verb });
}

/**
 * Declares the type left after without_list, so a list of Orders declares Order. It writes without
 * comparing first, which leaves it to the caller to decide whether a change is due.
 */
export const set_group_type_list_elements = (
  element: GenericElement,
  property: Expression,
  declaring: string,
): unknown => write(element, declaring, without_list(property.get_eval_value()).id());

/** Of data that an action sends to the page. */
export function get_generate_message_page(
  page: Root,
  property: Expression,
): IssueMessage | undefined {
  const actual = yielded_type(property);
  const declared = declared_type(page, 'page_item_type');
  // Lists end here without a message, as does data with no known type or with one that already
  // matches page_item_type.
  if (!actual || actual.is_list() || actual.matches(declared.id())) return undefined;
  if (!may_declare(page, 'page_item_type', actual)) return undefined;
  return type_message({ subject: content_type_of(page), declared, verb: 'sending', actual });
}

/**
 * The default name suits containers; an element that keeps its data under another property passes
 * that name.
 */
export const no_need_to_show_message_container_elements = (
  element: GenericElement,
  name = 'data_source',
): boolean => yields_api_result(element.property(name));

// A link to a page.

interface LinkOptions {
  condition?: Condition;
  section?: string;
  do_not_scroll_to_down?: boolean;
  /**
   * Leaves out the keep_current_page_params row altogether; the other two rows stay.
   */
  dont_keep_current_page_params?: boolean;
}

/**
 * The url_parameters row puts add_parameters in front of the caller's condition. Wrapping and
 * flattening lets that condition be one entry or an array: 'a' gives ['add_parameters', 'a'], and
 * ['a', 'b'] gives ['add_parameters', 'a', 'b'].
 */
export function add_parameters_to_link(options: LinkOptions = {}): EditorField[] {
  const { condition, section, do_not_scroll_to_down, dont_keep_current_page_params } = options;
  // Spread into each row, so without a section the pretty key is absent rather than undefined.
  const pretty = section ? { pretty: { section } } : {};
  return [
    ...(dont_keep_current_page_params
      ? []
      : [
          {
            name: 'keep_current_page_params',
            caption: 'Send current page parameters',
            editor: CheckBox,
            condition,
            ...pretty,
          },
        ]),
    {
      name: 'add_parameters',
      caption: 'Send more parameters to the page',
      editor: CheckBox,
      condition,
      ...pretty,
    },
    {
      name: 'url_parameters',
      editor: ObjectList,
      condition: ['add_parameters', ...(condition ? [condition].flat() : [])],
      button_caption: 'Add another parameter',
      has_rows: true,
      do_not_scroll_to_down,
      // The value cell is conditioned on the key of the same entry.
      sub_properties: () => [
        { name: 'key', caption: 'Key', editor: StaticText },
        { name: 'value', caption: '=', editor: ShortText, condition: 'key' },
      ],
      ...pretty,
    },
  ];
}

// Inputs.

export const get_disabled_property = (
  section = INPUT_CONTENT,
  caption = 'This input is disabled',
  condition?: Condition,
): EditorField[] => [
  {
    name: 'disabled',
    caption,
    editor: CheckBox,
    condition,
    pretty: whole(section),
  },
];

/**
 * To set a condition and keep the default section or caption, pass undefined in their places.
 */
export const get_mandatory_property = (
  section = INPUT_CONTENT,
  caption = 'This input should not be empty',
  condition?: Condition,
): EditorField[] => [
  {
    name: 'mandatory',
    caption,
    editor: CheckBox,
    condition,
    pretty: whole(section),
  },
];

/**
 * An undefined section triggers the default in both calls, so the rows land in InputContent unless
 * the caller names another section.
 */
export const additional_fields_for_text_inputs = (section?: string): EditorField[] => [
  ...get_mandatory_property(section),
  ...get_disabled_property(section),
];

export const get_max_file_size_property = (): EditorField[] => [
  {
    name: 'max_size',
    caption: 'Max file size (MB)',
    editor: Basic,
    ktype: 'number',
    pretty: whole(INPUT_CONTENT),
  },
];

export const get_file_upload_condition_property = (): EditorField[] => [
  {
    name: 'file_upload_condition',
    caption: 'File uploads enabled',
    editor: Basic,
    ktype: 'sys.bool',
    pretty: whole(INPUT_CONTENT),
  },
];

// Groups.

const SLIDE_AND_FADE = { slide: 'Slide Up/Down', fade: 'Fade In/Out' };
/**
 * The slide and fade keys are the same in both maps, so either choice stays valid whichever map is
 * offered.
 */
const WITH_SIDEWAYS = {
  slide: 'Slide Up/Down',
  slide_horiz: 'Slide Left/Right',
  fade: 'Fade In/Out',
};

export function group_element_fields(group: GenericElement): EditorField[] {
  // Reads the captured group on each call, so toggling collapse_when_hidden takes effect without
  // building the rows again. On a mobile root it is false whatever the property says.
  const collapses = () => is_on(group, 'collapse_when_hidden') && !group.root_is_mobile();
  const animations = is_responsive_v1_or_higher(group) ? WITH_SIDEWAYS : SLIDE_AND_FADE;
  return [
    {
      name: 'collapse_animation',
      caption: 'Animate the collapse operation',
      editor: CheckBox,
      condition: collapses,
      pretty: whole('Position'),
    },
    {
      name: 'animation_type',
      caption: 'Animation style',
      editor: Dropdown,
      set: new (editor_lib().sets.get_set('Object'))(animations),
      // Tests collapses again because nothing here clears collapse_animation when
      // collapse_when_hidden is switched off.
      condition: () => collapses() && is_on(group, 'collapse_animation'),
      pretty: whole('Position'),
    },
    {
      name: 'overflow_scroll',
      caption: 'Allow vertical scrolling when content overflows',
      editor: CheckBox,
      // Tests the node it is given, not the captured group. An unset container_layout passes,
      // since only the value fixed is excluded.
      condition: (node: GenericElement) =>
        !node.root_is_mobile() &&
        is_responsive_v1_or_higher(node) &&
        node.get_static_property('container_layout') !== 'fixed' &&
        ['Group', 'CustomElement'].includes(node.type()),
      pretty: { section: 'Responsive' },
    },
  ];
}
