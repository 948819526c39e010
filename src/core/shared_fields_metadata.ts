/*
 * Describes shared properties as records keyed by property name, with captions, value types and
 * optional condition and validate functions. Those functions read the element when called, so they
 * follow later changes to its properties. A binding is checked in two stages: conditions settle
 * whether the field and alert entries apply, then validators test whether the stored choices exist
 * and fit. The functions at the end work on an ElementView, handing its properties to the type
 * message helpers or writing to it and committing.
 */
import { CUSTOM_FIELDS_VALUES } from '@/constants/special_keys';
import type { ElementView } from '@/editor/host';
import { appquery } from '@/lang/appquery';
import type { FieldMetadata, FieldsMetadata, IssueMessage } from '@/lang/contracts/fields';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { is_element_visible } from '@/lang/evaluation/element_ancestors';
import { kestro_null } from '@/lang/ktype_ids';
import { isListableKtype } from '@/lang/ktype_predicates';
import * as ktypes from '@/lang/ktypes';
import type { CustomType } from '@/lang/types/CustomType';
import { get_element_autobind_type, is_in_single_row } from './autobind_type';
import { list_type_message, without_list, yields_api_result } from './type_messages';

/* The rows of `shared_fields`, as the redesigned property editor reads them. */

type Applies = FieldMetadata['condition'];

/**
 * Here allowed_types is a function that gets the node at validation time, so the permitted types
 * can depend on that node. The condition argument gates the entries that follow from the binding
 * and defaults to true.
 */
export function get_binding_properties(
  element: GenericElement,
  /** The ids of the data types that the bound field may have; any when it gives none. */
  allowed_types?: (element: GenericElement) => string[] | null | undefined,
  condition: () => boolean = () => true,
): FieldsMetadata {
  // The mobile test reads the element the entries were built for, while the checkbox and the type
  // are read from the node being tested.
  const binds = (node: GenericElement) =>
    condition() &&
    !element.root_is_mobile() &&
    !!node.get_static_property('auto_binding') &&
    !!get_element_autobind_type(node);
  // Builds on binds, so switching auto-binding off hides the alert entries even if
  // show_alert_on_sucess is still on.
  const alerts = (node: GenericElement) =>
    binds(node) && !!node.get_static_property('show_alert_on_sucess');
  return {
    auto_binding: {
      caption: 'Enable auto-binding on parent',
      ktype_id: 'boolean',
      // Doesn't ask for a type, so the checkbox can be switched on before one is declared.
      condition: (node) => !element.root_is_mobile() && !is_in_single_row(node),
    },
    bind_field: {
      caption: 'Field to modify',
      ktype_id: 'text',
      condition: binds,
      validate: (node) => can_bind(node, allowed_types?.(node)),
    },
    show_alert_on_sucess: {
      caption: 'Show an alert on success',
      ktype_id: 'boolean',
      condition: binds,
    },
    alert_element: {
      caption: 'Alert style',
      ktype_id: 'text',
      condition: alerts,
      validate: (node) => condition() && sees_alert(node),
    },
    alert_message: { caption: 'Alert message', ktype_id: 'text', condition: alerts },
  };
}

/**
 * The stored field has to be writeable in the bound type, and its own type has to be allowed. With
 * ['text'] allowed, a writeable number field passes the first test and fails the second.
 */
function can_bind(element: GenericElement, allowed_types: string[] | null | undefined): boolean {
  const field: string = element.get_static_property('bind_field');
  // Tested before the type lookup, so these values are valid even when no type is found.
  if (CUSTOM_FIELDS_VALUES.includes(field)) return true;
  const type_id = get_element_autobind_type(element);
  const type: CustomType | null = type_id ? ktypes.get(type_id).custom_type() : null;
  // A missing type makes the chain undefined, which its negation turns into a false result; past
  // this line type is known to be set.
  if (!type?.writeable_fields().some(({ value }) => value === field)) return false;
  // Null or undefined allows any type, while an empty array allows none.
  return !allowed_types || allowed_types.includes(type.field(field).ktype() ?? '');
}

/**
 * Existence is tested first, so visibility and type are not asked of an alert that is gone. An
 * element of another type fails even when it is visible.
 */
function sees_alert(element: GenericElement): boolean {
  const alert = appquery.element(element.get_static_property('alert_element'));
  return !!alert?.exists() && is_element_visible(alert, element) && alert.type() === 'Alert';
}

export const container_fields = (container: GenericElement): FieldsMetadata => ({
  group_type: {
    caption: 'Type of content',
    ktype_id: 'text',
    optional: true,
    // Reads the captured container instead of the argument, and passes an unset type on as it is.
    validate: () => isListableKtype(container.get_static_property('group_type')),
  },
  data_source: {
    caption: 'Data source',
    // Being a function, it follows group_type as that changes, and gives kestro_null while none is
    // declared.
    ktype_id: () => container.get_static_property('group_type') ?? kestro_null,
    optional: true,
  },
});

/**
 * Spreading false adds no keys, so dont_keep_current_page_params makes the
 * keep_current_page_params entry absent, not just hidden.
 */
export const add_parameters_to_link = ({
  condition,
  dont_keep_current_page_params,
}: {
  condition?: Applies;
  dont_keep_current_page_params?: boolean;
} = {}): FieldsMetadata => ({
  add_parameters: {
    caption: 'Send more parameters to the page',
    ktype_id: 'boolean',
    condition,
  },
  url_parameters: {
    caption: 'Send more parameters to the page',
    // A truthy value other than true doesn't count for add_parameters. A missing condition counts
    // as met.
    condition: (element) =>
      element.get_static_property('add_parameters') === true && (condition?.(element) ?? true),
    child_properties: {
      key: { caption: 'key', ktype_id: 'text' },
      value: { caption: '=', ktype_id: 'text' },
    },
  },
  ...(!dont_keep_current_page_params && {
    keep_current_page_params: {
      caption: 'Send current page parameters',
      ktype_id: 'boolean',
      condition,
    },
  }),
});

export const get_disabled_property = (): FieldsMetadata => ({
  disabled: { caption: 'Make disabled', ktype_id: 'boolean' },
});
export const get_mandatory_property = (): FieldsMetadata => ({
  mandatory: { caption: 'Make required', ktype_id: 'boolean' },
});
export const get_max_file_size_property = (): FieldsMetadata => ({
  max_size: { caption: 'Max file size (MB)', ktype_id: 'number' },
});
export const get_file_upload_condition_property = (): FieldsMetadata => ({
  file_upload_condition: { caption: 'File uploads enabled', ktype_id: 'boolean' },
});
export const get_placeholder_property = (condition?: Applies): FieldsMetadata => ({
  placeholder: { caption: 'Placeholder', ktype_id: 'text', condition },
});

export const icon_field_metadata = (condition?: Applies): FieldsMetadata => ({
  icon: { caption: 'Icon', ktype_id: 'text', condition },
});
/**
 * One condition governs both entries, and both can be transitioned; the color alone is marked
 * optional.
 */
export const icon_style_fields_metadata = (condition?: Applies): FieldsMetadata => ({
  icon_size: { caption: 'Icon size', ktype_id: 'number', condition, can_be_transitioned: true },
  icon_color: {
    caption: 'Icon color',
    ktype_id: 'text',
    condition,
    optional: true,
    can_be_transitioned: true,
  },
});

/**
 * The data is read from the property named dynamic, and declaring names the one that holds the
 * item type.
 */
export function get_generate_message_list_elements(
  view: ElementView,
  /** The name of the property that declares the type of the items. */
  declaring: string,
  subject: string,
  verb: string,
): IssueMessage | undefined {
  const declared_id = view.get_static_property(declaring);
  const property = view.get_property('dynamic');
  return list_type_message({ property, declared_id, declaring, owner: view.node, subject, verb });
}

/**
 * The name has no default here, so callers state which property holds the data.
 */
export const no_need_to_show_message_container_elements = (
  view: ElementView,
  name: string,
): boolean => yields_api_result(view.get_property(name));

export function set_group_type_list_elements(view: ElementView, name: string): unknown {
  view.set_property(name, without_list(view.get_property(name).get_eval_value()).id());
  return view.commit();
}
