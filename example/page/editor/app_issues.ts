import '@/editor/editing';
import { appquery } from '@/lang/appquery';
import { or_throw } from '@/lib';
import { type Definition, ids_given_twice } from '../../app/ship.ts';
import { open_app } from '../../server/runtime/app.ts';
import { find_issues } from './all_issues.ts';
import { get_set } from './sets.ts';

/** What is wrong with an app as its files have it, each line with its place. */
export async function app_issues(definition: Definition): Promise<string[]> {
  open_app(definition);
  Object.assign(or_throw(), {
    sets: { get_set },
    design_tab: { get_responsive_version: () => 0 },
    design_canvas: { locked_elements: {} },
  });
  const issues = await find_issues(() => [...appquery.pages(), ...appquery.custom_definitions()]);
  const lines = issues.map(({ name, message, address }) => {
    const place = [...new Set([address.name, name])].filter(Boolean).join(', ');
    return `${place}: ${message}`;
  });
  // Editors give each thing an id of its own.
  const ids = ids_given_twice(definition).join(', ');
  if (ids) lines.push(`Several things have the same id, and one is taken for the other: ${ids}`);
  return lines;
}
