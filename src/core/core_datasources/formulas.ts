/*
 * Defines the formulas that expressions can call, each with its editor fields, its result type and
 * a sample to try it out. A definition's evaluate receives properties that are already plain
 * values and computes from them; RandomString also consults the context. The helpers payment and
 * items_of do the arithmetic and the unpacking of lists. The table at the end gathers the
 * definitions by name, and the editor's choices are derived from it, so a formula added there
 * shows up in both.
 */
import { decimal_sum } from '@/db/in_memory/numeric_operations';
import type { EvalContext } from '@/lang/contracts/context';
import type { AuthorValue } from '@/lang/contracts/values';
import { to_num } from '@/u/shared/k_string';
import { random_string } from './utilities/random_string';

type Properties = Record<string, AuthorValue>;

/** A field as the editor shows it. */
interface FormulaField {
  default?: AuthorValue;
  caption?: string;
  editor?: string;
  content_format?: string;
  ktype?: string;
}

export interface FormulaDefinition {
  display: string;
  fields: Record<string, FormulaField>;
  /** Absent for a number. */
  ret_ktype?: string;
  evaluate(properties: Properties, context: EvalContext): AuthorValue;
  /** How the platform tries the formula out. */
  testing: { ignore: true } | { properties: Properties; result: AuthorValue };
}

const numbers = (caption: string): FormulaField => ({ caption, ktype: 'list.number' });
const checkbox = (caption: string, is_on: boolean): FormulaField => ({
  default: is_on,
  editor: 'Checkbox',
  caption,
});

export const PMT: FormulaDefinition = {
  display: 'Loan Payment',
  fields: { rate: { content_format: 'percentage' }, nper: {}, pv: {} },
  evaluate: (properties) => to_num(payment(properties)),
  testing: { properties: { rate: 0.1, nper: 10, pv: 1000 }, result: -162.74539488251153 },
};

/** Of each period, at its end, until nothing is left of the loan. */
function payment(properties: Properties): number {
  // A missing or null property becomes NaN, which carries through the arithmetic, so an incomplete
  // loan gives no misleading amount.
  const [rate, nper, pv] = ['rate', 'nper', 'pv'].map((name) => properties[name] ?? Number.NaN);
  // Without interest the general formula would divide zero by zero, so the loan is simply split
  // evenly: 1000 over 10 periods gives -100.
  if (rate === 0) return -pv / nper;
  const growth = (1 + rate) ** nper;
  // The result is negative for a positive loan, as money paid out. For rate 0.1, nper 10 and pv
  // 1000, growth is about 2.5937, and 0.1 / 1.5937 * -2593.7 is about -162.75.
  return (rate / (growth - 1)) * -(pv * growth);
}

export const CoordToAddress: FormulaDefinition = {
  display: 'Coordinates to Address',
  fields: { latitude: {}, longitude: {} },
  ret_ktype: 'geographic_address',
  evaluate: ({ latitude, longitude }) => ({ lat: latitude, lng: longitude }),
  testing: { ignore: true },
};

export const RandomString: FormulaDefinition = {
  display: 'Generate random string',
  fields: {
    length: { default: 6, caption: 'Length of characters' },
    letters: checkbox('Use letters', true),
    non_cap: checkbox('Use non capitalized letters', true),
    numbers: checkbox('Use numbers', false),
    special_chars: checkbox('Use special characters', false),
  },
  ret_ktype: 'text',
  // In a partial context a fixed text is returned and no string is generated.
  evaluate: (properties, context) =>
    context.is_in_partial ? 'not available in debugger' : random_string(properties, context),
  testing: { ignore: true },
};

export const SumProduct: FormulaDefinition = {
  display: 'Calculate sumproduct',
  fields: { list_1: numbers('List 1'), list_2: numbers('List 2') },
  evaluate({ list_1, list_2 }) {
    // The shorter list decides how many pairs count. For [1, 2, 3] and [4, 5] the first is cut to
    // [1, 2], giving 4 + 10 = 14; surplus items of a longer second list are never reached.
    const others = items_of(list_2);
    const products = items_of(list_1)
      .slice(0, others.length)
      .map((item, position) => item * (others[position] as number));
    return decimal_sum(products);
  },
  testing: { properties: { list_1: [1, 2, 3], list_2: [4, 5] }, result: 14 },
};

/**
 * Accepts a plain array or a list object that is read through all(); a missing list counts as
 * empty, so its sum has no products.
 */
const items_of = (list: AuthorValue): number[] =>
  Array.isArray(list) ? list : (list?.all() ?? []);

export const all: Record<string, FormulaDefinition> = {
  PMT,
  CoordToAddress,
  RandomString,
  SumProduct,
};

/** The editor's choices. */
export const list_of_formulas: Record<string, string> = Object.fromEntries(
  Object.entries(all).map(([name, { display }]) => [name, display]),
);
