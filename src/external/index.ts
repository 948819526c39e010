/** What code that comes with an app builds services of. */
export * from './authenticators';
export { ExternalCall as Call } from './ExternalCall';
export { ExternalService as Service } from './ExternalService';
export { make_call_fn } from './make_call_fn';
export { APIValue } from './values/APIValue';
export { ExternalValue } from './values/ExternalValue';
export { PassThroughValue } from './values/PassThroughValue';
export { StructValue } from './values/StructValue';
