export * as property_utils from '@/client/debugger/property_utils';
export * as element_rows from '@/core/core_elements/core_elements_utilities/element_rows';
export * as custom_definition_rows from '@/core/core_elements/custom_definition_rows';
export * as date_input_rows from '@/core/core_elements/date_input_rows';
export * as page_rows from '@/core/core_elements/page_rows';
export * as placement_rows from '@/core/core_elements/reusable/placement_rows';
export * as css from '@/editor/css';
export * as plugin_rows from '@/plugins/field_rows';
