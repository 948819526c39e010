/*
 * Turns a workflow item, and through `next` the chain behind it, into indented text with an arrow
 * between the items. Properties are printed two steps deeper than their item.
 */
import type { Expression } from '@/lang/expressions/Expression';
import type { WorkflowObject } from './WorkflowObject';

/** The item with its properties, and the actions that follow it, for a person to read. */
export function pretty_print(item: WorkflowObject, indent: string, outer: boolean): string {
  const kind = item.is_action() ? 'Action' : 'Event';
  const properties = item
    .properties()
    .to_array()
    .map((property: Expression) => {
      const text = property.pretty_print(`${indent}    `);
      return `\n${indent}  ${property.json.name()}:\n${text}`;
    });
  const next = item.next();
  const rest = next ? `${indent}\n\n          ↓\n\n${pretty_print(next, indent, false)}` : '';
  const text = `${indent}${kind} ${item.id()}: ${display_of(item)}${properties.join('')}${rest}`;
  // The recursive call passes false, so a chain gets the surrounding line breaks once, from the
  // outermost call.
  return outer ? `\n${text}\n` : text;
}

function display_of(item: WorkflowObject): string {
  // One item whose display throws or is empty still prints, under its type.
  try {
    return item.display() || item.type();
  } catch {
    return item.type();
  }
}
