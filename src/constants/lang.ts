/** In place of a field table: whatever properties are stored count as fields. */
export const DETECT_FIELD_NAMES = 'DETECT';
/**
 * Expressions this deep inside each other no author composes. Deeper ones are not evaluated: they
 * would end in the middle of anything that runs out of stack.
 */
export const MAX_EXPRESSION_DEPTH = 400;
export const MISSING_TYPE = '<<MISSING TYPE INFO>>';

/** How an option set names its values. */
export const OPTION_VALUE_FORMATS = {
  name_is_key: 'name_is_key',
  name_is_db_value_with_fallback: 'name_is_db_value_with_fallback',
} as const;

export const LIST_OPERATOR_NAMES = {
  Count: 'count',
  Contains: 'contains',
  NotContains: 'not_contains',
  FirstElement: 'first_element',
  LastElement: 'last_element',
  RandomElement: 'random_element',
  SpecificItem: 'specific_item',
  LimitTo: 'limit_to',
  ListFrom: 'list_from',
  ContainsList: 'contains_list',
  Join: 'join',
  Sum: 'sum',
  Product: 'product',
  Average: 'average',
  Median: 'median',
  Min: 'min',
  Max: 'max',
  PlusElement: 'plus_element',
  MinusElement: 'minus_element',
  MinusList: 'minus_list',
  MergedWith: 'merged_with',
  IntersectWith: 'intersect_with',
  GroupBy: 'group_by',
  Filtered: 'filtered',
  Sorted: 'sorted',
  RankedBy: 'ranked_by',
  Unique: 'unique',
  ApproximateCount: 'approximate_count',
  CachedAggregation: 'cached_aggregation',
  FormatAsText: 'format_as_text',
  MakeStatic: 'make_static',
} as const;
