import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue, StoredJSON } from '@/lang/contracts/values';
import { S } from '@/lang/json/shrinks';
import type { AppNode } from '@/lang/nodes';
import { is_record } from '@/u/shared/k_object';
import type { Action } from './Action';
import { find_custom_event_element } from './custom_events';
import type { GenericEvent } from './WorkflowObject';

/** Of an expression the first links, which ask for what changes while a workflow runs. */
export interface Beginning {
  stored: StoredJSON;
  /** The instance from which it is read. */
  element: ElementInstance;
  /** It asks whether an input is valid, and so copes with one that isn't. */
  asks_validity: boolean;
  /** It asks how an upload goes on. */
  asks_progress: boolean;
}

type Found = Omit<Beginning, 'element'> & { is_from_anywhere: boolean };

/** Those that an operator follows take it along: of an element, what it shows is read. */
const elements = ['GetElement', 'ThisElement'];
const sources = ['ElementParent', 'ElementAncestor', 'CurrentCellsIndex'];
/** Of these, all elements of the page are told the same. */
const sources_of_page = ['CurrentUser', 'CurrentPageItem', 'PageData'];
const progress = ['get_loading_status', 'get_upload_percent'];
/** What an operator is given by one of these can't be known ahead. */
const unknown = [
  'PreviousStep',
  'Search',
  'GetDataFromAPI',
  'InjectedValue',
  'CurrentWorkflowItem',
];

/** Also by the custom workflows that it triggers, whatever their conditions. */
export function* read_by_workflow(
  event: GenericEvent,
  element: ElementInstance,
  passed = new Set<string | null>(),
): Iterable<Beginning> {
  const is_triggered = passed.size > 0;
  passed.add(event.id());
  for (const found of beginnings_of(event.json._raw())) {
    // The parameters and places of another workflow have the same keys.
    if (!is_triggered || found.is_from_anywhere) yield { ...found, element };
  }
  for (const trigger of event
    .actions()
    .filter((action: Action) => action.is_custom_event_trigger())) {
    const triggered = trigger.get_custom_event();
    if (!triggered?.exists() || passed.has(triggered.id())) continue;
    const place = find_custom_event_element(trigger, element);
    if (place) yield* read_by_workflow(triggered, place, passed);
  }
}

export function* read_by_node(node: AppNode, element: ElementInstance): Iterable<Beginning> {
  for (const found of beginnings_of(node.json._raw())) yield { ...found, element };
}

/** The definition doesn't change while the app runs. */
const known = new WeakMap<object, readonly Found[]>();

function beginnings_of(stored: StoredJSON): readonly Found[] {
  if (!is_record(stored)) return [];
  let found = known.get(stored);
  if (!found) {
    const by_text = new Map<string, Found>();
    collect(stored, by_text);
    found = [...by_text.values()];
    known.set(stored, found);
  }
  return found;
}

function collect(stored: AuthorValue, found: Map<string, Found>): void {
  if (typeof stored !== 'object' || stored === null) return;
  const beginning = beginning_of(stored);
  if (beginning) found.set(JSON.stringify(beginning.stored), beginning);
  for (const member of Object.values(stored)) collect(member, found);
}

function beginning_of(stored: StoredJSON): Found | undefined {
  const type = stored[S.type];
  const { [S.next]: next, ...alone } = stored;
  const is_of_page = sources_of_page.includes(type);
  if (is_of_page || sources.includes(type)) {
    return {
      stored: alone,
      asks_validity: false,
      asks_progress: false,
      is_from_anywhere: is_of_page,
    };
  }
  if (!elements.includes(type) || next?.[S.type] !== 'Message') return undefined;
  const { [S.next]: _, ...operator } = next;
  if (holds_unknown(operator)) return undefined;
  return {
    stored: { ...alone, [S.next]: operator },
    asks_validity: operator[S.name] === 'isnt_valid',
    asks_progress: progress.includes(operator[S.name]),
    is_from_anywhere: type === 'GetElement',
  };
}

const holds_unknown = (stored: AuthorValue): boolean =>
  typeof stored === 'object' &&
  stored !== null &&
  (unknown.includes(stored[S.type]) || Object.values(stored).some(holds_unknown));
