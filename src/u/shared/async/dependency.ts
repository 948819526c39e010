export * from './dependency_new';
