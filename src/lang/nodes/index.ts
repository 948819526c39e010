import { AppNode } from './AppNode';
import { HasID } from './HasID';
import { HasProperties } from './HasProperties';
import { add } from './node_registry';

export type { SerializedNode } from './AppNode';
export * from './node_registry';
export * from './node_types';
export * from './raw_utilities';
export { AppNode, HasID, HasProperties };

add('AppNode', AppNode, { abstract: true });
add('HasProperties', HasProperties, { abstract: true });
add('HasID', HasID, { abstract: true });
