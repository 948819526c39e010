/** @jsxImportSource solid-js */
import { For } from 'solid-js';
import { createWatcher } from '@/core/core_elements/components/autorun_hooks';
import { MainTab } from '@/editor/main_tab';
import { appquery } from '@/lang/appquery';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { is } from '@/lang/nodes';
import type { CustomType } from '@/lang/types/CustomType';
import { PrivacyRole } from '@/lang/types/PrivacyRole';
import type { WorkflowObject } from '@/lang/workflow/WorkflowObject';
import { check_issues, type Issue, names_given_twice } from './check_issues.ts';
import { name_of_workflow } from './names.ts';
import { go } from './place.ts';

interface Shown {
  message: string;
  /** What has the issue, and the way there. */
  name: string;
  address: Record<string, string | null>;
}

/**
 * What is wrong with the app's backend workflows and privacy roles, and on the pages that somebody has worked on since the
 * issue checker was there.
 */
function all_issues(): Shown[] {
  const kept: Record<string, string> = appquery.app().json.raw_index('issues_list') ?? {};
  const issues: Issue[] = Object.values(kept).flatMap((list) => JSON.parse(list));
  return [
    ...issues_of_names(),
    ...[...issues, ...appquery.api().events().flatMap(check_issues)].flatMap(shown),
    ...appquery
      .app()
      .custom_types(undefined, false, true)
      .flatMap((type) => issues_of_roles(type as CustomType)),
  ];
}

const issues_of_names = (): Shown[] =>
  names_given_twice().map((name) => ({
    message: 'Something else has the same name: rename this one',
    name,
    address: { tab: MainTab.DESIGN, name, type: null },
  }));

/** Those of built-in types no author can change. */
const issues_of_roles = (type: CustomType): Shown[] =>
  (type.not_writeable ? [] : type.privacy_roles()).flatMap((role) =>
    role instanceof PrivacyRole
      ? check_issues(role).map(({ message }) => ({
          message,
          name: `${type.display()}, ${role.display()}`,
          address: { tab: MainTab.DATA },
        }))
      : [],
  );

/** What was deleted takes its issues along. */
function shown({ id, message }: Issue): Shown[] {
  const node = appquery.by_id(id);
  const root = node?.exists() && node.root();
  if (!node || !root) return [];
  const is_backend = root.type() === 'API';
  const page: Shown['address'] = is_backend ? {} : { name: root.name(), type: null };
  if (!is(node, 'WorkflowObject')) {
    const element = node as GenericElement;
    const address = { ...page, tab: MainTab.DESIGN, elements: id };
    return [{ message, name: element.get_name(), address }];
  }
  const event = (node as WorkflowObject).event();
  const tab = is_backend ? MainTab.BACKEND_WORKFLOWS : MainTab.WORKFLOW;
  const address = { ...page, tab, wf_item: event.id() };
  return [{ message, name: name_of_workflow(event), address }];
}

export function Issues() {
  const issues = createWatcher(all_issues, { fallback: [] });
  return (
    <ul aria-label="Issues">
      <For each={issues()}>
        {({ message, name, address }) => (
          <li>
            <button type="button" onClick={() => go(address)}>
              {name}
            </button>{' '}
            {message}
          </li>
        )}
      </For>
    </ul>
  );
}
