/** Floating elements are drawn into these hosts of their view, whose names end with its route key. */
export const PORTAL_BELOW_ELEMENTS = 'portalBelowElements';
export const PORTAL_ABOVE_ELEMENTS = 'portalAboveElements';
