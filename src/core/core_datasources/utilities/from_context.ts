import type { DatasourcePlugin } from '@/lang/contracts/datasource';

type Reader = Pick<
  DatasourcePlugin,
  'field_names' | 'context_key' | 'evaluate' | 'get_runmode_ktype'
>;

/**
 * The members of a source that only hands on what the evaluation's context supplies under the name.
 * Whoever makes the context decides what that is: an element, a workflow run, an operator of lists.
 */
export const from_context = (context_key: string): Reader => ({
  field_names: {},
  context_key,
  evaluate: (properties, context, ktype) =>
    ktype.cast(context.datasources?.[context_key]?.(properties, context) ?? null),
  get_runmode_ktype: (stored, context, properties) =>
    context.datasources?.[`${context_key}_ktype`]?.(properties, context, stored) ?? 'null',
});
