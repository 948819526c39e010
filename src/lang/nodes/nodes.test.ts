/*
 * Checks the nodes, their registry, the raw searches and the node lists against a small app model.
 * Two classes defined here are registered as `Element` and `Expression`, and a factory is added
 * for expressions, before any test runs. Each test then builds its elements from full property
 * names, which are shrunk as in stored definitions, and reads them back through the code under
 * test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { FieldNames } from '@/lang/contracts/fields';
import type { JSONNode } from '@/lang/contracts/values';
import { RuntimeJSON } from '@/lang/json';
import { shrink_object } from '@/lang/json/shrinks';
import { register_logger } from '@/logger';
import {
  type AppNode,
  add,
  add_generic,
  create,
  create_generic,
  enhance_array,
  filter_array,
  from_raw_array,
  get_EnhancedArray,
  HasID,
  HasProperties,
  is,
  new_expression,
  raw_properties,
  to_raw,
} from '.';
import * as node_registry from './node_registry';

/** Nodes as the app model has them, with just what is asked here. */
class Element extends HasID {
  override type(): string {
    return this.json.child('type').get() as string;
  }
  field_names(): FieldNames {
    // The one field with a default, which the tests of `get_static_property` rely on.
    return { zindex: { default: 1 } };
  }
}
/**
 * Not registered itself, so it inherits `lang_constructor` and answers as "Element".
 */
class Detecting extends Element {
  override field_names(): FieldNames {
    return 'DETECT';
  }
}
class Expression extends HasProperties {
  readonly owner: AppNode;
  constructor(json: JSONNode, owner: AppNode) {
    super(json);
    this.owner = owner;
    // Makes properties of this expression belong to the same owner, as `HasProperties` prefers
    // this field to the node itself.
    this._property_owner = owner;
  }
  override type(): string {
    return this.json.child('type').get() as string;
  }
  field_names(): FieldNames {
    return 'DETECT';
  }
  override serialize_args(): unknown[] {
    // A JSON node, an app node and a plain string: one argument for each branch of
    // `serialize_argument`.
    return [this.json, this.owner, 'raw'];
  }
  entries(): Expression[] {
    return this.json.children().map((json) => new Expression(json, this.owner));
  }
  override get_static_property(name: string) {
    // The members of a declared parameter lie directly in its record, not under its properties, so
    // they are read there first.
    return this.json.child(name).get() ?? super.get_static_property(name);
  }
}
// Also sets `lang_constructor`, which would otherwise be the inherited "HasID". The casts are
// needed because these classes lack much of what the real types have.
add('Element', Element as never);
add('Expression', Expression as never);
// `property()` and `properties()` end up here; without a factory they would throw "Unknown generic
// app node type".
add_generic('expression', (json, owner) => new Expression(json, owner));

const log = vi.fn();
register_logger({ log });
// One test expects exactly one call, so calls from earlier tests must not count.
beforeEach(() => log.mockClear());

const element = (properties: object, Kind: typeof Element = Element) => {
  const stored = shrink_object({ elements: { bA: { id: 'bA', type: 'Text', properties } } });
  const root = new RuntimeJSON(stored, null, null, null, 'shop', 'live');
  return new Kind(root.child('elements').child('bA'));
};
/**
 * Spreading the list gives index keys: `text('a', 'b')` has the entries `{ 0: 'a', 1: 'b' }`.
 */
const text = (...parts: unknown[]) => ({ type: 'TextExpression', entries: { ...parts } });
/**
 * `length` is not a part: the text reads "Hello", not "Hello1".
 */
const counted = { type: 'TextExpression', entries: { 0: 'Hello', length: 1 } };
/**
 * No static reader exists for this type, so it comes back as it is stored.
 */
const dynamic = { type: 'CurrentUser', next: { type: 'Message', name: 'email' } };

test.each([
  ['a plain value', 12, 12],
  ['nothing, where the field has a default', undefined, 1],
  ['null, which counts as nothing', null, 1],
  ['an emptied value, which is no reason for the default', { type: 'Empty' }, null],
  ['a text', text('Hello ', null, 'world'), 'Hello world'],
  ['a text that tells how many parts it has', counted, 'Hello'],
  ['a text without parts', { type: 'TextExpression' }, ''],
  ['an address', { type: 'GeoAddress', val: 'Rome' }, 'Rome'],
  ['what needs evaluation', dynamic, shrink_object(dynamic)],
])('read without evaluation: %s', (_, stored, value) => {
  expect(element({ zindex: stored }).get_static_property('zindex')).toEqual(value);
});

test('a dynamic part of a text is reported where only a fixed text helps', () => {
  expect(element({ title: text('Hi ', dynamic, '!') }).get_static_property('title')).toBe(
    'Hi [object Object]!',
  );
  expect(log).toHaveBeenCalledExactlyOnceWith('verbose', 'stringifying object object', {
    _raw: shrink_object(text('Hi ', dynamic, '!')),
  });
});

test('only fields have defaults', () => {
  // Plain objects inherit `constructor`, which must not pass for a field.
  expect(element({}).get_default('constructor')).toBe(undefined);
  expect(element({}, Detecting).get_static_property('zindex')).toBe(null);
});

test('properties are expressions of the node, or of the node that owns it', () => {
  const node = element({ title: 'x', data_source: dynamic });
  const source = node.property('data_source');
  expect([source.type(), source.owner]).toEqual(['CurrentUser', node]);
  // The owner is the element, not the expression `source` on which the property was asked for.
  expect(source.property('anything').owner).toBe(node);
  // The names don't come in the order of writing: `title` was written first.
  expect(node.properties().map((property) => property.json.name())).toEqual([
    'data_source',
    'title',
  ]);
  expect(node.property('missing').exists()).toBe(false);
});

test('declared parameters', () => {
  // The first has both `ktype_id` and `value`, to show which wins; the second has `value` alone
  // and is a list.
  const parameters = {
    0: { param_id: 'a', param_name: 'A', optional: true, ktype_id: 'text', value: 'number' },
    1: { param_id: 'b', param_name: 'B', value: 'number', is_list: true },
  };
  expect(element({ parameters }).get_custom_parameters()).toMatchObject([
    { param_id: 'a', param_name: 'A', optional: true, ktype_id: 'text' },
    { param_id: 'b', ktype_id: 'list.number' },
  ]);
  expect(element({}).get_custom_parameters()).toEqual([]);
});

test('a node goes to the server as its kind and what made it', () => {
  const node = element({ title: 'x' }, Detecting);
  const json = (value: string) => ({ type: 'json', value });
  // Arguments carry the short path, while `toString` below shows the full one. The owner is
  // serialized in turn, as "Element" although its class is `Detecting`.
  expect(node.property('title').serialize()).toEqual({
    constructor_name: 'Expression',
    args: [
      json('%el.bA.%p.%t1'),
      { type: 'node', value: { constructor_name: 'Element', args: [json('%el.bA')] } },
      { type: 'raw', value: 'raw' },
    ],
  });
  expect(String(node)).toBe('Element<elements.bA>');
});

test('the registry tells what it lacks', () => {
  const node = element({});
  // `is` accepts a base class of the node as well as its own.
  expect([is(node, 'Element'), is(node, 'HasID'), is(node, 'Expression')]).toEqual([
    true,
    true,
    false,
  ]);
  // Two separate objects are equal here because their kind and the unique string of their JSON
  // agree.
  expect(create('Element', node.json).is_equal_to(node)).toBe(true);
  expect(() => node_registry.get('Comment' as never)).toThrow('Unknown app node type');
  expect(() => create_generic('comment')).toThrow('Unknown generic app node type');
});

test('nodes are filtered by type, and by what a property says', () => {
  const nodes = [
    element({ element_id: 'bB' }),
    element({ element_id: text('b', 'C') }),
    element({}),
  ];
  const found = (filter?: string) => filter_array(filter, nodes).to_array();
  expect(found('Text')).toEqual(nodes);
  expect(found()).toEqual(nodes);
  expect(found('Group')).toEqual([]);
  // The parts "b" and "C" are joined before the comparison.
  expect(found('Text.element_id=bC')).toEqual([nodes[1]]);
  // A missing property is undefined, not the text "undefined", so it doesn't match.
  expect(found('Text.element_id=undefined')).toEqual([]);
});

test('what a search finds in stored values becomes nodes with their owners', () => {
  const [node, style] = [element({ title: 'x', text: dynamic }), element({ title: 'y' })];
  const raw = [node, style].flatMap((one) =>
    raw_properties(to_raw(one), (json) => new Element(json)),
  );
  const found = from_raw_array(node.json, new_expression, raw);
  const property = (of: Element, name: string) => of.json.child('properties').child(name);
  // Compared by JSON, since the owners are new `Element` objects made from the place and not
  // `node` and `style` themselves.
  expect(found.map((expression) => [expression.json, expression.owner.json])).toEqual([
    [property(node, 'text'), node.json],
    [property(node, 'title'), node.json],
    [property(style, 'title'), style.json],
  ]);
});

test('a method of nodes can be called on a list of them', () => {
  const node = { id: (prefix: string) => [`${prefix}1`, `${prefix}2`] };
  // Returned lists are flattened by one level, and a null element leaves a null in its position.
  expect([...enhance_array([node, null, node]).id('a')]).toEqual(['a1', 'a2', null, 'a1', 'a2']);
  expect(() => enhance_array([node, {}]).id()).toThrow('EArray child missing');
});

test('lists derived from a list of nodes are lists of nodes', () => {
  const list = enhance_array([3, 1, 2]);
  const derived = [
    list.filter((n) => n > 1),
    list.map(String),
    list.flatMap((n) => [n, n]),
    list.slice(1),
    list.sort(),
  ];
  for (const one of derived) expect(one).toBeInstanceOf(get_EnhancedArray());
  expect(derived.map((one) => one.join(''))).toEqual(['32', '312', '331122', '12', '123']);
  // `sort` worked on a copy, so the original order is still there.
  expect(list.to_array()).toEqual([3, 1, 2]);
  expect(list.is_equal_to([3, 1, 2])).toBe(true);
  expect(list.is_equal_to([3, 1])).toBe(false);
});
