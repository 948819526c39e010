import { _use_issue_checker } from '@/core/core_elements/core_elements_utilities/element_helpers';
import type { EditorLib } from '@/editor/host';
import type { JSONNode } from '@/lang/contracts/values';
import { type LibObject, or_throw } from '@/lib';
import { is_edit_mode } from '@/u/shared/run_environment';
import type { AppNode } from './nodes';

/** The tree of a definition that is edited. */
type EditedJSON = JSONNode & {
  register_indexer(name: string, indexer: () => [keys: string[], value: string] | null): void;
};

/** While its author works on the place, its issues are kept in the list beside the definition. */
export function keep_issues(node: AppNode, make_node: (json: JSONNode) => AppNode | null): void {
  if (!is_edit_mode() || !_use_issue_checker() || !node.app().can_run_issue_checker()) return;
  node.json.smart_cache('issues_indexer', register, make_node);
}

function register(json: JSONNode, make_node: (json: JSONNode) => AppNode | null): true {
  (json as EditedJSON).register_indexer('issues_list', () => {
    const { apptests, design_tab } = or_throw() as LibObject & EditorLib;
    if (!design_tab.allow_issue_indexer_runs()) return null;
    const node = make_node(json);
    const id = node?.id();
    return node && id ? [['issues_list', id], JSON.stringify(apptests.check_issues(node))] : null;
  });
  return true;
}
