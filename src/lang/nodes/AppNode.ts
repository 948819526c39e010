import type { ApplicationVersion } from '@/lang/app/ApplicationVersion';
import type { AuthorValue, JSONNode } from '@/lang/contracts/values';
import { has_unique_string } from '@/u/shared/k_object';
import { create } from './node_registry';
import { make_filter, type NodeFilter } from './raw_utilities';

interface SerializedArgument {
  type: 'json' | 'node' | 'raw';
  value: unknown;
}

/** Tells the server which node is meant: its kind, and what its constructor was given. */
export interface SerializedNode {
  constructor_name: string;
  args: SerializedArgument[];
}

/** A definition object of the app: it answers what the runtime asks about one place. */
export abstract class AppNode {
  /** The name under which the class is registered. One that isn't answers as the class that it extends. */
  static lang_constructor = 'AppNode';
  static make_new(json: JSONNode): AuthorValue {
    // biome-ignore lint/complexity/noThisInStatic: it makes a node of the class on which it is called.
    const Node = this as unknown as new (json: JSONNode) => AppNode;
    return new Node(json);
  }

  readonly json: JSONNode;
  /** Owns the expressions of this node's properties, where that is another node. */
  _property_owner?: AppNode;

  constructor(json: JSONNode) {
    this.json = json;
  }

  get_changelog_type(): string | null {
    return null;
  }
  root(): AuthorValue {}
  is_node(): true {
    return true;
  }
  has_id(): boolean {
    return false;
  }
  type(): AuthorValue {}
  /** The app that the node is a part of: one for all nodes of a definition. */
  app(): ApplicationVersion {
    return this.json
      .root()
      .smart_cache('_appnode_application_version_cache', (root) =>
        create('ApplicationVersion', root),
      );
  }
  id(): string | null {
    return this.json.id();
  }
  exists(): boolean {
    return this.json.exists();
  }
  ensure_exists(): this | null {
    return this.json.ensure_exists() ? this : null;
  }
  path(): string {
    return this.json.path();
  }
  raw(): AuthorValue {
    return this.json.raw();
  }
  read_index(...keys: string[]): AuthorValue {
    return this.json.read_index(...keys);
  }
  is(filter: NodeFilter): boolean {
    return make_filter(filter)(this);
  }
  is_equal_to(other: unknown): boolean {
    return has_unique_string(other) && other.toUniqueString() === this.toUniqueString();
  }
  disable_rename(): boolean {
    return false;
  }

  toString(): string {
    return `${this.kind()}<${this.path()}>`;
  }
  toUniqueString(): string {
    return `${this.kind()}<${this.json.toUniqueString()}>`;
  }
  serialize(): SerializedNode {
    return {
      constructor_name: this.kind(),
      args: this.serialize_args().map(serialize_argument),
    };
  }
  /** What the constructor was given. */
  serialize_args(): unknown[] {
    return [this.json];
  }

  private kind(): string {
    return (this.constructor as typeof AppNode).lang_constructor;
  }
}

function serialize_argument(value: unknown): SerializedArgument {
  const argument = value as Partial<JSONNode & AppNode> | null | undefined;
  if (argument?.is_json?.()) return { type: 'json', value: argument._path?.() };
  if (argument?.is_node?.()) return { type: 'node', value: argument.serialize?.() };
  return { type: 'raw', value };
}
