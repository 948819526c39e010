/*
 * Turns what check_issues finds, an id with a message, into entries with a name to read and an
 * address in the editor. known_issues takes the lists that are already kept in the app's JSON,
 * while find_issues checks each root anew, one after the other. Both pass their finds through
 * shown, which looks up each id, and both add issues_beside_pages, which is worked out at each
 * call since its subjects belong to no page.
 */
import { MainTab } from '@/editor/main_tab';
import { appquery } from '@/lang/appquery';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Root } from '@/lang/elements/Root';
import { is } from '@/lang/nodes';
import type { CustomType } from '@/lang/types/CustomType';
import { PrivacyRole } from '@/lang/types/PrivacyRole';
import type { WorkflowObject } from '@/lang/workflow/WorkflowObject';
import { run_once } from '@/u/shared/async/autorun';
import { TIMEOUT } from './add.ts';
import { check_issues, type Issue, names_given_twice } from './check_issues.ts';
import { name_of_workflow } from './names.ts';

export interface ShownIssue {
  message: string;
  /** What has the issue, and the way there. */
  name: string;
  address: Record<string, string | null>;
}

/**
 * What is wrong with the app's backend workflows, privacy roles and tab bars, and on the pages that somebody has worked
 * on since the issue checker was there.
 */
export function known_issues(): ShownIssue[] {
  const kept: Record<string, string> = appquery.app().json.raw_index('issues_list') ?? {};
  // Each value is itself a JSON text of a list, so it is parsed one by one and the lists are
  // joined.
  const issues: Issue[] = Object.values(kept).flatMap((list) => JSON.parse(list));
  return [...issues.flatMap(shown), ...issues_beside_pages()];
}

/** What is wrong with the whole app, as soon as it is loaded. Others have their turn behind each page. */
export async function find_issues(roots: () => readonly Root[]): Promise<ShownIssue[]> {
  const found: ShownIssue[] = [];
  // The roots come as a function, so that they are first read inside run_once and not by the
  // caller.
  for (const root of await run_once(TIMEOUT, roots)) {
    found.push(...(await run_once(TIMEOUT, () => issues_of(root))));
    // A promise that is already resolved would not do: the event loop gets to other tasks only
    // after a timer.
    await new Promise((resolve) => setTimeout(resolve));
  }
  return [...found, ...(await run_once(TIMEOUT, issues_beside_pages))];
}

const issues_of = (root: Root): ShownIssue[] =>
  [root, ...root.elements(), ...root.events()].flatMap(check_issues).flatMap(shown);

function issues_beside_pages(): ShownIssue[] {
  return [
    ...issues_of_first_view(),
    ...issues_of_names(),
    ...appquery.api().events().flatMap(check_issues).flatMap(shown),
    ...appquery.app().global_elements().flatMap(issues_of),
    ...appquery
      .app()
      .custom_types(undefined, false, true)
      .flatMap((type) => issues_of_roles(type as CustomType)),
  ];
}

function issues_of_first_view(): ShownIssue[] {
  const app = appquery.app();
  const first = app.get_public_setting('initial_mobile_view');
  const views = appquery.pages().filter((page) => page.is_mobile());
  // An app with neither a first view nor any views is for the web alone and passes. With a view
  // “home”, both “gone” and no setting at all are reported, and so is a setting without any views.
  if (views.some((view) => view.id() === first) || !(first || views.length)) return [];
  const message = 'No phone can open the app: choose a view that there is';
  return [{ message, name: 'initial_mobile_view', address: { tab: MainTab.SETTINGS } }];
}

const issues_of_names = (): ShownIssue[] =>
  names_given_twice().map((name) => ({
    message: 'Something else has the same name: rename this one',
    name,
    address: { tab: MainTab.DESIGN, name, type: null },
  }));

/** Those of built-in types no author can change. */
const issues_of_roles = (type: CustomType): ShownIssue[] =>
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
function shown({ id, message }: Issue): ShownIssue[] {
  const node = appquery.by_id(id);
  const root = node?.exists() && node.root();
  if (!node || !root) return [];
  const is_backend = root.type() === 'API';
  const page: ShownIssue['address'] = is_backend ? {} : { name: root.name(), type: null };
  // Whatever is no part of a workflow counts as an element, the page itself included.
  if (!is(node, 'WorkflowObject')) {
    const element = node as GenericElement;
    const address = { ...page, tab: MainTab.DESIGN, elements: id };
    return [{ message, name: element.get_name(), address }];
  }
  // The issue of a step is shown under the workflow that holds it, so the address has the event's
  // id, not the step's.
  const event = (node as WorkflowObject).event();
  const tab = is_backend ? MainTab.BACKEND_WORKFLOWS : MainTab.WORKFLOW;
  const address = { ...page, tab, wf_item: event.id() };
  return [{ message, name: name_of_workflow(event), address }];
}
