import { MEBIBYTE } from '../../../src/constants/storage_units.ts';
import { get_or_make } from '../../../src/u/shared/get_or_make.ts';
import type { Definition } from '../../app/ship.ts';
import { records_in, type Stored } from '../../app/stored_forms.ts';

export type Uploaders = ReturnType<typeof uploaders>;

/** Of files, in bytes. */
const MEGABYTE = 1_000_000;
const LARGEST_PICTURE = 50 * MEBIBYTE;
/** What an element takes whose author has not said more. */
const USUAL = 50;
const NO_LIMIT = Number.POSITIVE_INFINITY;

/** In which elements users choose files, and how large these may be. */
export function uploaders(apps: () => Definition[]) {
  const by_app = new WeakMap<Definition, Map<string, number>>();
  const known = () => apps().map((app) => get_or_make(by_app, app, () => uploaders_of(app)));
  const largest = (sizes: Array<number | undefined>): number =>
    Math.max(...sizes.map((size) => size ?? 0), 0);

  return {
    /** Of the element with that id; 0 when it takes none. Phones run older versions of the app, too. */
    size_for: (element_id: string): number => largest(known().map((all) => all.get(element_id))),
    /** Where nobody says which element asks. */
    largest_size: (): number =>
      largest([LARGEST_PICTURE, ...known().flatMap((all) => [...all.values()])]),
  };
}

function uploaders_of({ plugins, ...app }: Definition): Map<string, number> {
  const types = new Set([
    'FileInput',
    ...records_in(plugins).flatMap(([id, { plugin_elements }]) =>
      records_in(plugin_elements).flatMap(([key, { add_large_file_upload_properties }]) =>
        add_large_file_upload_properties ? [`${id}-${key}`] : [],
      ),
    ),
  ]);
  const sizes = new Map<string, number>();
  JSON.stringify(app, (_, value) => {
    if (typeof value?.id !== 'string') return value;
    if (value.type === 'PictureInput') sizes.set(value.id, LARGEST_PICTURE);
    if (types.has(value.type)) sizes.set(value.id, largest_of(value));
    return value;
  });
  return sizes;
}

/** Its states may have sizes of their own. */
function largest_of({ properties, states }: Stored): number {
  const size_in = (given: unknown) => (given as Stored | undefined)?.max_size;
  const in_states = records_in(states as Record<string, Stored>).map(([, state]) =>
    size_in(state.properties),
  );
  const sizes = [size_in(properties) ?? USUAL, ...in_states.filter((size) => size !== undefined)];
  // An empty one sets no limit. What an expression gives, only the element can tell.
  return Math.max(
    ...sizes.map((size) => (typeof size === 'number' && size ? size * MEGABYTE : NO_LIMIT)),
  );
}
