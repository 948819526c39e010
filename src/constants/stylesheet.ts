// Names that the pages share with the stylesheet that their server writes.

/** Begins a selector that starts at the root class instead of inside the element's own. */
export const AT_ROOT = '@at-root';
export const ROOT_CLASS = 'k-root';
/** Has a value while that stylesheet is in force. */
export const CSS_FLAG = '--stylesheet-active';
