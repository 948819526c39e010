import { safe_require } from '@/shared/safe_require';
import * as cache from '@/u/shared/cached';
import './app';
import type { AuthorValue } from './contracts/values';
import './elements';
import * as expressions from './expressions';
import * as json from './json';
import * as nodes from './nodes';
import * as node_types from './nodes/node_types';
import * as RAW from './nodes/raw_utilities';
import * as workflow_items from './workflow/workflow_items';

const classes = Object.fromEntries(
  Object.values(node_types)
    .filter(nodes.has)
    .map((name) => [name, nodes.get(name)]),
);

/** The whole app model in one record, for code that is loaded while the app runs. */
export const library: Record<string, AuthorValue> = {
  ...nodes,
  ...workflow_items,
  ...expressions,
  ...json,
  ...cache,
  ...classes,
  RAW,
  EnhancedArray: nodes.get_EnhancedArray(),
};

/** Adds the editor's own JSON nodes, which only the editor's bundles register. */
export function add_editor_json(): void {
  Object.assign(library, safe_require('./lang/editor_json'));
}
