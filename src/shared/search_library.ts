/** Makes clients of the outside index that an app may have. */
export { algoliasearch } from 'algoliasearch';
