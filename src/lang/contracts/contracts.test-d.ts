/** Mistakes that the compiler must find: where one of them compiles, `tsc` fails. Nothing runs. */
import type { OfActions } from '@/core/core_actions';
import type { OfTypes } from '@/core/core_elements';
import type { JSONNode } from '@/lang/contracts/values';
import type { Style } from '@/lang/elements/Style';
import type { DataSource } from '@/lang/expressions/DataSource';
import { create } from '@/lang/nodes';
import type { Action } from '@/lang/workflow/Action';
import { or_throw } from '@/lib';
import type { ActionDefinition } from './action';
import type { DatasourcePlugin } from './datasource';
import type { WebHalf } from './element_definition';
import type { EventDefinition } from './event';
import type { MessageSpec } from './message';

declare const json: JSONNode;
declare const action: Action;
declare const source: DataSource;
declare const complete: DatasourcePlugin;

// @ts-expect-error: no kind of node has the name.
create('Pgae', json);
// @ts-expect-error: a page is no style.
export const style: Style = create('Page', json);

export const misspelt_source: DatasourcePlugin = {
  ...complete,
  // @ts-expect-error
  evalaute: () => 1,
};
// @ts-expect-error: it can't be evaluated.
export const incomplete_source: DatasourcePlugin = { field_names: {} };
export const misspelt_action: ActionDefinition = {
  field_names: {},
  // @ts-expect-error
  server_methods: 'sign_up',
};
export const misspelt_event: EventDefinition = {
  // @ts-expect-error
  is_user_action: true,
};
export const misspelt_operator: MessageSpec = {
  description: ' is ',
  ret_ktype: 'sys.bool',
  // @ts-expect-error
  arg_type: 'text',
};
export const misspelt_field: ActionDefinition = {
  // @ts-expect-error
  field_names: { subject: { defualt: 'Hello' } },
};

// @ts-expect-error
action.A.runn?.();
// @ts-expect-error
source.D.evalaute();
// @ts-expect-error: actions have no such member.
or_throw().load_plugin('Action:SignUp').get_runmode_ktype;
// @ts-expect-error: no definition is called so.
or_throw().load_plugin('Acton:SignUp').run;

// @ts-expect-error: no type is called so.
export const misspelt_type: OfTypes<number> = { Vidoe: 1 };
// @ts-expect-error: an action that only pages have stands in the table of actions, too.
export const missing_action: OfActions<number> = { PrintPage: 1 };
export const lost_node: WebHalf = {
  // @ts-expect-error: a destroyed instance has a text in place of its node.
  get_children_canvas: ({ canvas }) => canvas,
};

// @ts-expect-error: no setting is called so.
or_throw().app().get_public_setting('app_langauge');
