/*
 * Makes one operator for each name in TOTALS and MIDDLES. An operator calls the list method of its
 * own name, so a name added to those constants needs such a method on the list wrapper.
 */
import { MIDDLES, TOTALS } from '@/constants/db';
import type { KtypeObject } from '@/lang/contracts/ktype';
import { is_list_value, type ListOperator, type ListOperators } from './list_operator';

/** Operators that give one figure for the whole list. */
export function figures(type: KtypeObject): ListOperators {
  const of_numbers = type.matches('number');
  const of_dates = type.matches('date');

  /** Of no numbers it is 0. There is no date that would say "none". */
  const middle = (name: (typeof MIDDLES)[number]): ListOperator => ({
    description: `:${name}`,
    section: 'Operators',
    ret_ktype: of_dates ? 'date' : 'number',
    can_be_cached: true,
    should_include: of_numbers || of_dates,
    // An empty figure has three outcomes: for dates it stays empty, for an empty list of numbers
    // or no list it is 0, and for a list that has items it is null. So three items without a
    // figure give null, while no items give 0.
    fn(list, _arg, _properties, _raw, _context, options) {
      const figure = is_list_value(list) ? list[name](options) : null;
      if (of_dates || figure != null) return figure;
      return is_list_value(list) && list.length() ? null : 0;
    },
  });
  const total = (name: (typeof TOTALS)[number]): ListOperator => ({
    description: `:${name}`,
    section: 'Operators',
    ret_ktype: 'number',
    can_be_cached: true,
    should_include: of_numbers,
    // Unlike the middles, a total of something that is no list is null and not 0.
    fn: (list, _arg, _properties, _raw, _context, options) =>
      is_list_value(list) ? list[name](options) : null,
  });
  return Object.fromEntries([
    ...TOTALS.map((name) => [name, total(name)]),
    ...MIDDLES.map((name) => [name, middle(name)]),
  ]);
}
