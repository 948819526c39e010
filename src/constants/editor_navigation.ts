/** Data attributes of the controls in the editor's property panel. */
export const PROPERTY_NAME = 'prop-name';
export const RELATED_PROPS = 'related-props';
export const HIDDEN_PROPS = 'hidden-props';
export const TRIGGER_FOR = 'trigger-for';

/** Widths of the editor's window, in pixels, below which it saves room. */
export const COLLAPSE_MENUBAR_LABELS_THRESHOLD = 1460;
export const COLLAPSE_SAVE_STATUS_THRESHOLD = 1440;
export const SMALL_SCREEN_THRESHOLD = 1400;
export const COLLAPSE_ISSUE_CHECKER_LABEL_THRESHOLD = 1280;
export const COLLAPSE_APP_SWITCHER_LABEL_THRESHOLD = 1280;
export const SMALL_SCREEN_SIZE_BREAKPOINT = 1040;
export const HIDE_COMPONENTS_ENTRYPOINT_THRESHOLD = 992;
export const COLLAPSE_BRANCH_LABEL_THRESHOLD = 880;
export const HIDE_ZOOM_CONTROLS_THRESHOLD = 880;
export const HIDE_SAVE_STATUS_THRESHOLD = 800;

export const ISSUE_CHECKER_BUTTON_SELECTOR = '.issue-checker-button';
export const PREVIEW_BUTTON_SELECTOR = '#menubar-preview-button';
export const MISSING_TYPE_TEXT = '[missing type]';
