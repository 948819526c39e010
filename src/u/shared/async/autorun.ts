export * from './autorun_new';
