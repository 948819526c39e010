/*
 * Gathers the node modules under one import and offers the three base classes to the registry,
 * each behind a function.
 */
import { AppNode } from './AppNode';
import { HasID } from './HasID';
import { HasProperties } from './HasProperties';
import { offer } from './node_registry';

export type { SerializedNode } from './AppNode';
export * from './node_registry';
export * from './node_types';
export * from './raw_utilities';
export { AppNode, HasID, HasProperties };

offer({
  AppNode: () => AppNode,
  HasProperties: () => HasProperties,
  HasID: () => HasID,
});
