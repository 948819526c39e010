/** Elements of mobile views that repeat their content, and those that stand for one repetition. */
export const LIST_TYPES = [
  'VerticalList',
  'HorizontalList',
  'SectionList',
  'ShortList',
  'SelectableList',
];
export const LIST_ITEMS = [
  'VerticalListItem',
  'HorizontalListItem',
  'ShortListItem',
  'SelectableListItem',
];
