import type { Level, LogData } from '@/logger';

/** How loud the console says what is meant for a person. */
const user_levels = new Map<unknown, Level>([
  ['user_error', 'info'],
  ['owner_warn', 'warn'],
  ['owner_error', 'error'],
]);

/** Given for entries that are meant for a person, the app's owner or its user. */
export function severity_for_person(data: LogData): Level | undefined {
  return user_levels.get((data.tags as LogData | null | undefined)?.user_level);
}

const outputs = new Map<Level, 'debug' | 'info' | 'warn' | 'error'>([
  ['debug', 'debug'],
  ['verbose', 'debug'],
  ['info', 'info'],
  ['warn', 'warn'],
  ['error', 'error'],
  ['fatal', 'error'],
]);

interface Entry {
  level: Level;
  message: string | undefined;
  data: LogData;
}

/**
 * Prints an entry. Others can read a phone's console, so it gets what may leave the device; `data`
 * is asked only for the place of the problem.
 */
export function print_entry(clean: Entry, data: LogData): void {
  const severity = severity_for_person(data);
  const text = severity ? place(data) + text_for_person(clean) : text_with_stack(clean);
  const { stack, tags, display, ...rest } = clean.data;
  if (globalThis.navigator?.userAgent?.includes('Kestro Tests')) rest.kestro_level = clean.level;
  const output = outputs.get(severity ?? clean.level) ?? 'log';
  console[output](text.endsWith('\n') ? text : `${text}\n`, rest);
}

interface Named {
  element_instance?: { element: { get_name(): string } };
  event?: { display(): string };
  action?: { display(): string };
}

function place(data: LogData): string {
  const { element_instance, event, action }: Named = data;
  try {
    if (element_instance) return `Element ${element_instance.element.get_name()} - `;
    if (event) return `Event ${event.display()} - `;
    return action ? `Action ${action.display()} - ` : '';
  } catch {
    // The definition is broken there: the problem itself still has to be told.
    return '';
  }
}

function text_for_person({ message, data }: Entry): string {
  return `${data.prop_name ? `${data.prop_name} ` : ''}${data.display ?? message ?? ''}`;
}

function text_with_stack({ message, data: { stack } }: Entry): string {
  if (typeof stack !== 'string') return message ?? '';
  // The first line of a stack repeats the message.
  return message === undefined ? stack : [message, ...stack.split('\n').slice(1), ''].join('\n');
}
