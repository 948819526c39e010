import type { DatasourcePlugin } from '@/lang/contracts/datasource';
import { own } from '@/u/shared/k_object';
import * as formulas from './formulas';

const find = (name: string | null | undefined) => own(formulas.all, name ?? '');

/** One of the built-in formulas, applied to the properties that its name asks for. */
export const Formulas: DatasourcePlugin = {
  field_names: 'DETECT',
  get_ktype: (get_property) => find(get_property('formula_type'))?.ret_ktype ?? 'number',
  get_runmode_ktype: (_stored, _context, { formula_type }) =>
    find(formula_type)?.ret_ktype ?? 'number',
  evaluate: (properties, context, ktype) =>
    find(properties.formula_type)?.evaluate(properties, context) ?? ktype.get_kestro_null(),
  get_unique_string: () => null,
};
