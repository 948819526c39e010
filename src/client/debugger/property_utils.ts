import { ElementInstance } from '@/core/element_instance';
import type { EditorField } from '@/lang/contracts/fields';
import type { AuthorValue } from '@/lang/contracts/values';
import type { Expression } from '@/lang/expressions/Expression';
import * as ktypes from '@/lang/ktypes';
import { is } from '@/lang/nodes';
import { or_throw } from '@/lib';
import { run_once } from '@/u/shared/async/autorun';
import type { PromiseClass } from '@/u/shared/async/k_async';
import { evaluate_condition } from './evaluate_condition';

/* What a debugger on the device shows of the elements of a view. Nothing here asks for it. */

/** Evaluates the expression of a property as far as the given node. */
type EvaluateUpTo = (up_to: Expression) => [value: AuthorValue, ktype_id?: string];

interface Asked {
  prop_node: AuthorValue;
  prop_obj: EditorField;
  owner?: AuthorValue;
  partial: EvaluateUpTo;
  prop_val?: AuthorValue;
  /** Gets the rows of a property that is a list of records. */
  listObjectEvals?: AuthorValue[];
}

export interface EvaluatedProperty {
  val: AuthorValue;
  /** What is behind a condition. */
  prop_val?: AuthorValue;
  /** Whether the property's field applies at all. */
  condition_eval?: boolean;
  is_static?: boolean;
}

/** Seconds that the data may take to load. */
const TIMEOUT = 30;

export const isElementStyle = ({ name }: EditorField): boolean => name === 'element_style';

/** What can be picked on the screen, its bars included. */
export function getElementsInPage(): ElementInstance[] {
  const view: ElementInstance = or_throw().native_bridge.currentView;
  const bars = view.element.get_navigation_elements().map((element) => {
    const instance = new ElementInstance(element, 'thumbnail');
    instance.register();
    return instance;
  });
  return [...view.get_visible_instances(), ...bars];
}

/** The parts of an expression, in the order in which they are read. */
export function getExpression({ node }: { node: AuthorValue }): {
  display: string;
  sub_node: Expression;
}[] {
  if (is(node, 'TextExpression')) {
    return [...node.entries()].flatMap((entry: AuthorValue) => getExpression({ node: entry }));
  }
  const spots: ReturnType<typeof getExpression> = [];
  for (let part = node; part?.exists(); part = part.next?.()) {
    spots.push({ display: show(part), sub_node: part });
    if (part.has_args()) spots.push(...getExpression({ node: part.args() }));
  }
  return spots;
}

function show(node: AuthorValue): string {
  if (is(node, 'Literal')) {
    const value = node.get_static();
    return typeof value === 'string' ? value.replace(/\r\n|\r|\n/g, '  ') : value;
  }
  try {
    return node.display();
  } catch {
    return '(An error occurred trying to evaluate this expression)';
  }
}

/** Nothing for a list of records, whose rows go into `listObjectEvals`. */
export const evaluateProperty = (asked: Asked): PromiseClass<EvaluatedProperty | undefined> =>
  run_once(TIMEOUT, () => evaluate(asked));

const list_editors = new Set(['ObjectList', 'FlyoutObjectList', 'StaticList']);

function evaluate(asked: Asked): EvaluatedProperty | undefined {
  const { prop_obj, owner, partial } = asked;
  if (list_editors.has(prop_obj.editor ?? '')) {
    asked.listObjectEvals?.push(...rows_of(asked));
    return undefined;
  }
  const element = owner?.element ?? owner;
  if (isElementStyle(prop_obj)) return { val: element?.get_style_if_exists()?.display() };

  const node = node_of(asked);
  let last = node;
  while (last.next?.().exists()) last = last.next();
  const [found, ktype_id] = partial(last);
  if (prop_obj.name === 'condition') {
    return { val: node.get_tree_display(), prop_val: found && is_hover(node) ? false : found };
  }

  let value = found ?? null;
  if (value === null && last.is_empty()) {
    value = owner?.get_static_property(prop_obj.name, true) ?? null;
  }
  if (value !== null && prop_obj.name !== 'element_id') value = display_in(prop_obj.set, value);
  const is_checkbox = prop_obj.editor === 'Checkbox';
  if (is_checkbox) value ||= prop_obj.default ?? false;
  const type = ktypes.get(is_checkbox ? 'sys.bool' : ktype_id);
  return {
    val: shown(type, value, node),
    condition_eval: owner ? evaluate_condition(prop_obj.condition, owner, true) : undefined,
    is_static: node.is_static(),
  };
}

function rows_of({ prop_node, prop_obj, partial }: Asked): AuthorValue[] {
  return [...(prop_node.entries?.() ?? [])].map((entry: AuthorValue) =>
    (prop_obj.sub_properties?.(entry, prop_node) ?? []).map((field) => {
      const prop_val = entry.property(field.name);
      return {
        ...evaluate({ prop_node: prop_val, prop_obj: field, partial }),
        partial,
        prop_val,
      };
    }),
  );
}

/** The style's expression, where the style decides. */
function node_of({ prop_node, prop_obj, owner }: Asked): AuthorValue {
  const style = is(owner, 'GenericElement') && owner.get_style_if_exists();
  if (!style || !(prop_obj.in_style || owner.is_styleable_property(prop_obj.name))) {
    return prop_node;
  }
  return Object.assign(style.property(prop_obj.name), { from_style: true });
}

/** "This element is hovered" is never true where somebody looks at it through a debugger. */
function is_hover(node: AuthorValue): boolean {
  const operator = node.next?.();
  return operator?.name?.() === 'is_hovered' && !operator.next().exists();
}

function display_in(set: AuthorValue, value: AuthorValue): AuthorValue {
  if (!set) return value;
  if (typeof set.contains === 'function')
    return set.contains(value) ? set.get_display(value) : value;
  const entries: AuthorValue[] = [...set];
  return entries.find((entry) => entry.value === value)?.display ?? value;
}

function shown(type: AuthorValue, value: AuthorValue, node: AuthorValue): AuthorValue {
  if (type.id() === 'null') return value;
  if (!type.has_debugging_display()) return node.get_tree_display();
  const text = type.debugging_display(value);
  return node.from_style ? `${text}\n(from style)` : text;
}
