/**
 * Bundled in place of the module by which the library of the key-value stores has them reach the thread of the
 * animations. That would need the animations at once, and every start reads a store. Only plugins may use one
 * there, and have it done when they ask for stores (`mobile/packages`).
 */
export function installWorkletsSupport(): void {}
