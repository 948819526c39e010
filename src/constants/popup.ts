// Of popups on web pages, in pixels.

/** What stays free on each side. */
export const HORIZONTAL_SPACING = 10;
/** Until the popup's height is known. */
export const INITIAL_POPUP_TOP = 20;
/** What stays free below one whose height doesn't follow its content. */
export const FILL_POPUP_BOTTOM = 50;
