/** What all kinds of inputs share. */
export * from './inputs/auto_binding';
export * from './inputs/content_formats';
export * from './inputs/fields';
export * from './inputs/password_policy';
export * from './inputs/states';
