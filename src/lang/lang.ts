import './app';
import type { ApplicationVersion } from './app/ApplicationVersion';
import { appquery } from './appquery';
import type { StoredJSON } from './contracts/values';
import './elements';
import { RuntimeJSON } from './json';
import * as nodes from './nodes';

export { add_editor_json, library as default } from './library';
export * as RAW from './nodes/raw_utilities';

appquery.add_methods(nodes.get('ApplicationVersion'));

/** The model of the app that runs, over its definition as shipped. */
export function make_run_app(
  app_json: StoredJSON,
  appname: string,
  app_version: string,
): ApplicationVersion {
  const root = new RuntimeJSON(app_json, null, null, null, appname, app_version);
  return nodes.create('ApplicationVersion', root);
}
