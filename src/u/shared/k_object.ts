export * from './k_object/json';
export * from './k_object/look';
export * from './k_object/merge';
export * from './k_object/order';
