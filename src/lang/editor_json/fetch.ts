import type { StoredJSON } from '@/lang/contracts/values';
import { info, warn } from '@/logger';
import { fetch_bigger_chunks } from '@/monitoring/investigations';
import { is_record, own } from '@/u/shared/k_object';
import { expand } from '../json/shrinks';
import type { EditorJSONBase } from './base';
import type { EditorNode } from './node';
import { with_value_at } from './values';

/** Parts of whatever has them, and collections whose members are loaded one by one. */
const CHUNKS = new Set('properties states name display id _id type workflows elements'.split(' '));
const COLLECTIONS = new Set(
  'api pages elements actions workflows styles element_definitions'.split(' '),
);

/** Whether the place is one of those pieces in which a definition is best loaded. */
export function is_canonical_chunk({ _parent: parent, __name }: EditorJSONBase): boolean {
  if (!parent?._parent || CHUNKS.has(expand(__name))) return true;
  return COLLECTIONS.has(expand(parent.__name));
}

const MANY = 50;
let tiny_paths: string[] = [];

/** Tells the makers of the editor what is loaded in pieces that are too small. */
export function note_fetch(node: EditorJSONBase): void {
  if (is_canonical_chunk(node)) return;
  tiny_paths.push(node._path());
  if (tiny_paths.length < MANY) return;
  if (fetch_bigger_chunks.active()) {
    info('Fetched group of tiny paths', { groupSize: MANY, paths: tiny_paths });
  }
  tiny_paths = [];
}

/**
 * The loaded data with all that is known below the node already: that has every change which the feed
 * has brought, and the author's own. Below a text only the author's own stay, since the server will
 * make a record of it for them.
 */
export function with_held_values(
  node: EditorNode,
  loaded: StoredJSON,
  path: readonly string[] = [],
): StoredJSON {
  let data = loaded;
  for (const child of node.made_children()) {
    const place = [...path, child.__name];
    if (!child._has_value) data = with_held_values(child, data, place);
    else if (has_places(data, path) || child.has_open_edit())
      data = with_value_at(data, place, child.cache);
    else {
      warn('attempting to write JSON to non-object', {
        path: place.join('.'),
        targ: node._path(),
        _name: child.__name,
        child: child._path(),
      });
    }
  }
  return data;
}

/** Whether nothing on the way is a text, a number or the like. */
function has_places(data: StoredJSON, path: readonly string[]): boolean {
  let place = data ?? null;
  for (const key of path) {
    if (!is_record(place)) break;
    place = own(place, key) ?? null;
  }
  return place === null || is_record(place);
}
