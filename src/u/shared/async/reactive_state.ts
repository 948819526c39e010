export * from './reactive_state_new';
