/**
 * Bundled in place of the animation library's own module. That one describes all that can move in a drawing
 * as soon as the library starts, and the first view would wait for it. Only plugins animate drawings so, and
 * have it done when they ask for them (`mobile/packages`).
 */
export function initSvgCssSupport(): void {}
