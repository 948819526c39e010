/*
 * Completes and checks the entries that tell a version's history what an edit has changed. There
 * are two ways in, and both end in the same check: one fills in a single entry and gives null when
 * it fails, the other filters the list that a change carries, in place. An entry with a problem is
 * dropped whole and logged together with its problems, without its values where secrets may stand.
 * Paths are expected in their stored, shrunk form.
 */
import client_config from '@/client_config';
import { VERSION_CONTROL_API_VERSIONS } from '@/constants/version_control';
import type { AuthorValue } from '@/lang/contracts/values';
import { expand_path, shrink_path } from '@/lang/json/shrinks';
import { warn } from '@/logger';

/** A node that a change has touched. */
interface InnerNode {
  /** Stored keys, each followed by a point. */
  change_path?: string;
  change_identifier?: string;
  type?: string;
  display_name?: string;
}

/** Tells a version's history what an edit has changed. */
export interface ChangelogEntry extends InnerNode {
  operation?: string;
  before_value?: AuthorValue;
  after_value?: AuthorValue;
  inner_nodes_info?: InnerNode[];
  inner_node_count?: number;
}

export const INNER_NODES_FIELDS = [
  'change_identifier',
  'change_path',
  'type',
  'display_name',
] as const;

/** Places that no author changes. */
export const CHANGELOG_EXCLUDE_PATHS = [
  ...['_index', 'creation_date', 'is_template', 'hardcode_stored_expanded', 'last_change'],
  ...['last_change_date', 'screenshot', 'template_id', 'type', 'uid_counter', '_id'],
];
/** Of a value's text. */
export const MAX_STRING_LENGTH = 256;

/**
 * Shrunk like the stored paths, so that the two can be compared key by key.
 */
const secured = shrink_path('settings.secure.').split('.').filter(Boolean);

/** Whether passwords and keys may stand at, above or below the place. */
export function may_hold_secrets(path: string): boolean {
  // A path that ends early stands above the secure place and counts, as does one that goes on
  // below it. With a secure place of "a.b.", the paths "", "a." and "a.b.c." give true, but "a.c."
  // gives false.
  const segments = path.split('.').filter(Boolean);
  return secured.every((name, index) => segments[index] === undefined || segments[index] === name);
}

/** What a log may hold of an entry. */
function without_secrets(entry: ChangelogEntry): ChangelogEntry {
  const paths = [entry, ...(entry.inner_nodes_info ?? [])].map(
    ({ change_path = '' }) => change_path,
  );
  // One doubtful path, be it the entry's or an inner node's, is enough to drop both values. A
  // missing path is read as the empty one, which stands above everything, so it drops them too.
  if (!paths.some(may_hold_secrets)) return entry;
  const { before_value, after_value, ...rest } = entry;
  return rest;
}

function problems_of_node(node: InnerNode, kind: 'action' | 'inner node'): string[] {
  const { change_path, display_name, type } = node;
  // A path without its closing point, or with two of them, is logged here but adds no problem by
  // itself. The checks below decide whether the entry is refused.
  if (!change_path?.endsWith('.') || change_path.endsWith('..')) {
    warn('Bad Changelog Path', {
      changelogEntry: without_secrets(node),
      is_inner_node: kind === 'inner node',
    });
  }
  const problems: string[] = [];
  if (!display_name || !type || !change_path) {
    problems.push(`Missing mandatory fields in changelog ${kind}`);
  }
  // The checks that follow need a path to work on.
  if (!change_path) return problems;
  // Only the first key counts: "type." is refused on this ground, "x.type." isn't.
  if (CHANGELOG_EXCLUDE_PATHS.includes(change_path.split('.')[0] ?? '')) {
    problems.push(`Attempting to write a changelog ${kind} for a protected path`);
  }
  // Expanding and shrinking again must give the same path. One that still holds a long name comes
  // back shorter and so differs.
  if (shrink_path(expand_path(change_path)) !== change_path) {
    problems.push(`Attempting to write a changelog ${kind} with an un-shrunk change_path`);
  }
  return problems;
}

const is_there = (value: unknown) => value != null;

function too_large(value: AuthorValue, name: 'a before' | 'an after'): string[] {
  if (!is_there(value)) return [];
  // A text is measured as it is, without the quotes that JSON would add; other values by their
  // JSON text. A length of 256 passes, 257 doesn't.
  const { length } = typeof value === 'string' ? value : JSON.stringify(value);
  if (length <= MAX_STRING_LENGTH) return [];
  return [
    `Attempting to write a changelog entry with ${name} value too large with a length of ${length}`,
  ];
}

/**
 * Gives the names of the fields that differ. An absent field and one that is null count as equal.
 */
const differ = (one: InnerNode, other: InnerNode) =>
  INNER_NODES_FIELDS.filter((field) => (one[field] ?? null) !== (other[field] ?? null));

/** Nodes that tell of one change, the first of each group counting. */
function by_change(nodes: readonly InnerNode[]): Map<string, InnerNode[]> {
  const groups = new Map<string, InnerNode[]>();
  for (const node of nodes) {
    // A missing identifier and an empty one fall into the same group. The map keeps groups in the
    // order in which their first nodes came, and later results rely on that.
    const key = `${node.change_path}|${node.change_identifier ?? ''}`;
    groups.set(key, [...(groups.get(key) ?? []), node]);
  }
  return groups;
}

function problems_of(entry: ChangelogEntry): string[] {
  const { change_path, operation, before_value, after_value, inner_nodes_info = [] } = entry;
  // Found by the path alone, so that a different identifier, type or name is reported below as a
  // mismatch instead of as a missing node.
  const own_node = inner_nodes_info.find((node) => node.change_path === change_path);
  const problems = [
    ...problems_of_node(entry, 'action'),
    ...inner_nodes_info.flatMap((node, index) =>
      problems_of_node(node, 'inner node').map((text) => `${text} at inner node index ${index}`),
    ),
  ];
  // The path is asked for as well, since an entry and a node that both lack one would match each
  // other.
  if (!change_path || !own_node) {
    problems.push('Attempting to write a changelog entry without a corresponding inner node');
  }
  // Null is no value here, but 0, false and an empty text are: an 'added' entry with an after
  // value of 0 is refused.
  const has_values = is_there(before_value) || is_there(after_value);
  if (has_values && (operation === 'added' || operation === 'deleted')) {
    problems.push(
      "Attempting to write a changelog entry with before/after values that shouldn't have them",
    );
  }
  problems.push(...too_large(before_value, 'a before'), ...too_large(after_value, 'an after'));
  if (own_node) {
    for (const field of differ(entry, own_node)) {
      problems.push(`Found a changelog entry with non-matching inner node for field ${field}`);
    }
  }
  for (const [first, ...others] of by_change(inner_nodes_info).values()) {
    // Comparing with the first is enough: if no other differs from it, no two of them differ from
    // each other.
    if (!first || !others.some((node) => differ(first, node).length)) continue;
    problems.push(
      `Found mutually exclusive changelog inner nodes for the same path "${first.change_path}" and identifier "${first.change_identifier ?? ''}"`,
    );
  }
  return problems;
}

/**
 * Also logs each entry that it refuses, so calling it twice on a bad entry warns twice.
 */
function is_valid(entry: ChangelogEntry): boolean {
  const issues = problems_of(entry);
  if (!issues.length) return true;
  warn('Attempting to write an invalid changelog entry', { entry: without_secrets(entry), issues });
  return false;
}

export const ensureValidChangelogData = (entries: readonly ChangelogEntry[]): ChangelogEntry[] =>
  entries.filter(is_valid);

/** The entry with all that can be worked out; null when it is invalid. */
export function applyDefaultsToChangelogEntry(
  path: string,
  given: ChangelogEntry,
): ChangelogEntry | null {
  // The entry's own path goes before the one passed in, which only fills a gap.
  const change_path = given.change_path ?? path;
  const entry: ChangelogEntry = { ...given, change_path };
  const nodes = entry.inner_nodes_info;
  // The history needs an inner node for the entry's own path. It is made from the entry's fields
  // and put in front when there is no list, or when none in the list has that path.
  if (!nodes || (change_path && !nodes.some((node) => node.change_path === change_path))) {
    // Fields that are undefined are left out, so that the node has no empty keys.
    const own = INNER_NODES_FIELDS.flatMap((field) =>
      entry[field] === undefined ? [] : [[field, entry[field]]],
    );
    entry.inner_nodes_info = [Object.fromEntries(own), ...(nodes ?? [])];
  }
  // The check has to come before the merging below: nodes that contradict each other must refuse
  // the entry, not lose all but the first unnoticed.
  if (!is_valid(entry)) return null;
  const kept = [...by_change(entry.inner_nodes_info ?? []).values()].flatMap(
    ([first]) => first ?? [],
  );
  // A count that was given stands, even if it is not the number of nodes kept. Without one, three
  // nodes of which two tell of the same change give a count of 2.
  return {
    ...entry,
    inner_nodes_info: kept,
    inner_node_count: entry.inner_node_count ?? kept.length,
  };
}

interface ChangeRecord {
  type?: string;
  version_control_api_version?: number;
  changelog_data?: ChangelogEntry[];
}

/** In place, before a change is sent. */
export function validateChangelogData(change: ChangeRecord): void {
  // A change that has a type is left as it is, its changelog included.
  if (change.type !== undefined || !change.changelog_data) return;
  const { changelog_write } = VERSION_CONTROL_API_VERSIONS;
  // A missing version counts as 0. Below the version that writes changelogs the whole list goes;
  // from it on, only the invalid entries do.
  if ((change.version_control_api_version ?? 0) < changelog_write) delete change.changelog_data;
  else change.changelog_data = ensureValidChangelogData(change.changelog_data);
}

/** Whether an app's edits are written down for its history. */
export const whitelistChangelogAppnames = (appname: string): boolean =>
  client_config.changelog_appnames.includes(appname);
