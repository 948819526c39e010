import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { OwnerError } from '@/u/shared/errors';
import * as k_object from '@/u/shared/k_object';

type Side = 'left' | 'right' | 'top' | 'bottom';
/** An element, or an instance of it. */
type Owner = Pick<GenericElement, 'get_static_property'>;

/** On newer pages the element's style has a say in how its cells are separated. */
const separator_property = (element: GenericElement, name: string): AuthorValue =>
  element.is_responsive_v1()
    ? element.get_styleable_static_property(name)
    : element.get_static_property(name);

const is_drawn = (style: AuthorValue): boolean => !!style && style !== 'none';

/** Pixels between two cells. */
export const _get_separator_width = (element: GenericElement): number =>
  is_drawn(separator_property(element, 'separator_style'))
    ? separator_property(element, 'separator_width')
    : 0;

/** Pixels that the borders of the two sides take together. */
const _get_external_border =
  (...sides: Side[]) =>
  (owner: Owner): number => {
    const width_of = (suffix: string): number =>
      is_drawn(owner.get_static_property(`border_style${suffix}`))
        ? (owner.get_static_property(`border_width${suffix}`) ?? 0)
        : 0;
    return owner.get_static_property('four_border_style')
      ? sides.reduce((sum, side) => sum + width_of(`_${side}`), 0)
      : 2 * width_of('');
  };
export const get_external_border_width = _get_external_border('left', 'right');
export const get_external_border_height = _get_external_border('top', 'bottom');

/** What is left of a size for each of so many cells. */
const share = (size: number, separator: number, border: number, count: number): number =>
  (size - separator * (count - 1) - border) / count;

/** As the author drew it. */
export const _get_cell_width = (element: GenericElement): number =>
  share(
    element.get_width(),
    _get_separator_width(element),
    get_external_border_width(element),
    element.get_static_property('columns'),
  );
export const _get_cell_height = (element: GenericElement): number =>
  share(
    element.get_height(),
    _get_separator_width(element),
    get_external_border_height(element),
    element.get_static_property('rows'),
  );

/** With a width of its own a list keeps its columns. Else it makes do with fewer when it gets narrow. */
export const get_min_width = (element: GenericElement): number =>
  element.get_static_property('fixed_width')
    ? element.get_width()
    : Math.min(element.get_static_property('cell_min_width'), _get_cell_width(element));

/** The columns by which a fixed grid turns its pages. */
export function get_fixed_cell_rg_column_count(
  instance?: ElementInstance | null,
  fallback = 1,
): number {
  if (!instance) return fallback;
  const { element } = instance;
  const declared: number =
    (element.is_responsive_v1()
      ? evaluate_property(instance, 'columns')
      : element.get_static_property('columns')) ?? fallback;
  // Older pages choose the columns that their width has room for.
  const { columns } = instance as ElementInstance & { columns?: number };
  const has_full_width =
    !!element.parent()?.is_root() || element.get_static_property('fixed_width');
  return has_full_width ? (columns ?? declared) : Math.min(columns ?? 1, declared);
}

/** Milliseconds, and how often a value may come back within them. */
const WINDOW = 1000;
const MOST_REPEATS = 10;

/** The data that a list was lately given, with the time at which each came first. */
export type StabilityMemory = Map<AuthorValue, { since_timestamp: number; count: number }>;

/**
 * Fails when the data source keeps going back to a value: an author may have made it depend on what the
 * list itself shows.
 */
export function check_astable_loop(
  { element }: ElementInstance,
  value: AuthorValue,
  memory: StabilityMemory,
): void {
  const now = Date.now();
  let is_known = false;
  for (const [seen, record] of memory) {
    if (now - record.since_timestamp > WINDOW) memory.delete(seen);
    else if (k_object.compare(seen, value)) {
      if (record.count > MOST_REPEATS) throw endless_change(element);
      record.count++;
      is_known = true;
    }
  }
  if (!is_known) memory.set(value, { since_timestamp: now, count: 1 });
}

function endless_change(element: GenericElement): OwnerError {
  const root = element.root();
  const place = `${root?.type()} ${root?.display()}`;
  return new OwnerError('Astable data source in repeating group', {
    display: `${place}: Data source on repeating group "${element.display()}" is not stable, please fix or remove conditional data source. Some elements may be unable to render and workflows may time out.`,
  });
}
