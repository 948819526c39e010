/** The utility namespace, as the model offers it to code that is handed the model alone. */
export * as u from '@/u';
