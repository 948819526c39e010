/** The layer of popups on web pages, and the highest that one of them may take. */
export const POPUP_ZINDEX = 2002;
export const MAX_POPUP_ZINDEX = 2102;
