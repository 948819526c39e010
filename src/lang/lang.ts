import { safe_require } from '@/shared/safe_require';
import * as cache from '@/u/shared/cached';
import './app';
import type { ApplicationVersion } from './app/ApplicationVersion';
import { appquery } from './appquery';
import './elements';
import type { AuthorValue, StoredJSON } from './contracts/values';
import * as expressions from './expressions';
import * as json from './json';
import * as nodes from './nodes';
import * as node_types from './nodes/node_types';
import * as RAW from './nodes/raw_utilities';
import * as workflow_items from './workflow/workflow_items';

export { RAW };

appquery.add_methods(nodes.get('ApplicationVersion'));

const classes = Object.fromEntries(
  Object.values(node_types)
    .filter(nodes.has)
    .map((name) => [name, nodes.get(name)]),
);

/** The whole app model in one record, for code that is loaded while the app runs. */
const library: Record<string, AuthorValue> = {
  ...nodes,
  ...workflow_items,
  ...expressions,
  ...json,
  ...cache,
  ...classes,
  RAW,
  EnhancedArray: nodes.get_EnhancedArray(),
};
export default library;

/** The model of the app that runs, over its definition as shipped. */
export function make_run_app(
  app_json: StoredJSON,
  appname: string,
  app_version: string,
): ApplicationVersion {
  const root = new json.RuntimeJSON(app_json, null, null, null, appname, app_version);
  return nodes.create('ApplicationVersion', root);
}

/** Adds the editor's own JSON nodes, which only the editor's bundles register. */
export function add_editor_json(): void {
  Object.assign(library, safe_require('./lang/editor_json'));
}
