/** The layer of popups on web pages, and the highest that one of them may take. */
export const POPUP_ZINDEX = 2002;
export const MAX_POPUP_ZINDEX = 2102;
/** How far a floating group in front lies below the layer of popups. */
export const FLOATING_GROUP_ZINDEX_OFFSET = 500;

/** The class of nodes that react to clicks on web pages. */
export const CLICKABLE_ELEMENT = 'clickable-element';
