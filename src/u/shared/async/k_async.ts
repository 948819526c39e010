export * from './k_async_new';
