import '@/editor/editing';
import { appquery } from '@/lang/appquery';
import { or_throw } from '@/lib';
import { type Definition, ids_given_twice } from '../../app/ship.ts';
import { records_in } from '../../app/stored_forms.ts';
import { open_app } from '../../server/runtime/app.ts';
import { find_issues } from './all_issues.ts';
import { get_set } from './sets.ts';

const PARTS_OF_TYPE = ['display', 'fields', 'privacy_role', 'exposed_api', 'deleted'];

/** Who misspells “privacy_role” has opened all things of that type to everybody. */
const unknown_parts = ({ user_types }: Definition): string[] =>
  records_in(user_types).flatMap(([type, parts]) =>
    Object.keys(parts)
      .filter((name) => !PARTS_OF_TYPE.includes(name))
      .map((name) => `${type}: a data type has no “${name}”: there is ${PARTS_OF_TYPE.join(', ')}`),
  );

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
  lines.push(...unknown_parts(definition));
  // Editors give each thing an id of its own.
  const ids = ids_given_twice(definition).join(', ');
  if (ids) lines.push(`Several things have the same id, and one is taken for the other: ${ids}`);
  return lines;
}
