/** Of the boxes in the document's body that hold what stands apart from its page. */
export const BODY_PORTAL = 'kestro-body-portal';
