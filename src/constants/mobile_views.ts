/** How the content of a mobile view is laid out. */
export const ViewType = {
  SCROLLABLE: 'scrollable',
  NOT_SCROLLABLE: 'not_scrollable',
  VERTICAL_LIST: 'vertical_list',
  SECTION_LIST: 'section_list',
} as const;
export type ViewType = (typeof ViewType)[keyof typeof ViewType];

export const SCROLLABLE_VIEW_TYPES: ViewType[] = ['vertical_list', 'section_list', 'scrollable'];

/** Of the editor. */
export const SavingStatuses = {
  READ_ONLY: 'read_only',
  SAVED: 'saved',
  SAVING: 'saving',
  TIMEOUT: 'timeout',
} as const;
