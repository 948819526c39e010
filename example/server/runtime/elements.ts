import { GROUP_ITEM_IDENTIFIER } from '@/constants/elements';
import { ELEMENT_INSTANCE_DEHYDRATE } from '@/constants/hydration';
import type { ElementInstance } from '@/core/element_instance';
import { dehydrate_prefix, rehydrate_tree } from '@/db/hydrate';
import type { AuthorValue } from '@/lang/contracts/values';
import type { ClientState } from '@/lang/contracts/workflow_start';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { ServerElementInstance } from '@/lang/elements/ServerElementInstance';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { or_throw } from '@/lib';

const PREFIX = dehydrate_prefix(ELEMENT_INSTANCE_DEHYDRATE);

/**
 * The elements that the phone shows, as far as a workflow asks for them. The phone names those that
 * it has read: "list_group_item_…_3:title" is the title within a list's cell.
 */
export class ShownElements {
  private readonly shown: ClientState['element_state'];
  private readonly instances = new Map<string, ShownElement>();

  constructor({ element_state }: ClientState) {
    this.shown = element_state;
  }

  /** The one with that id that is nearest to the place, from which it is looked for. */
  find(id: string | null | undefined, place = ''): ShownElement | null {
    const element = id ? or_throw().app().element(id) : null;
    if (!id || !element?.exists()) return null;
    const placement = element.type() === 'CustomDefinition' && this.placement_of(id, place);
    if (placement) return placement;
    // The place itself comes first: a reusable element and a cell hold elements of their own.
    const owners = place ? place.split(':') : [];
    const candidates = owners
      .map((_, at) => `${owners.slice(0, at + 1).join(':')}:${id}`)
      .reverse();
    const known = candidates.find((path) => Object.hasOwn(this.shown, PREFIX + path));
    return this.at(known ?? this.first_named(id, place) ?? id, element);
  }
  /** The definition of a reusable element stands for the element that shows it around the place. */
  private placement_of(definition_id: string, place: string): ShownElement | null {
    for (let path = place; path; path = path.slice(0, Math.max(0, path.lastIndexOf(':')))) {
      const element = or_throw()
        .app()
        .element(path.slice(path.lastIndexOf(':') + 1));
      if (element?.get_static_property('custom_id') === definition_id)
        return this.at(path, element);
    }
    return null;
  }
  /** For whoever has no place yet: the element on which the event happened. */
  private first_named(id: string, place: string): string | undefined {
    if (place) return undefined;
    const name = Object.keys(this.shown).find(
      (key) => key === PREFIX + id || key.endsWith(`:${id}`),
    );
    return name?.slice(PREFIX.length);
  }
  at(path: string, element: GenericElement): ShownElement {
    const known = this.instances.get(path) ?? new ShownElement(element, path, this);
    this.instances.set(path, known);
    return known;
  }
  state(path: string, name: string): AuthorValue {
    const value = this.shown[PREFIX + path]?.[name]?.value;
    return rehydrate_tree(or_throw().db_instance(), value);
  }
}

/** Where a backend workflow runs: it has no view, and finds no element. */
export function backend_place(event: GenericEvent): AuthorValue {
  const root = event.root();
  const place = {
    element: root,
    element_id: () => root?.id(),
    root_instance: () => place,
    find_instance_by_id: (id: string | null) => (id === root?.id() ? place : null),
    toUniqueString: () => root?.id(),
  };
  return place;
}

class ShownElement extends ServerElementInstance {
  private readonly path: string;
  private readonly all: ShownElements;

  constructor(element: GenericElement, path: string, all: ShownElements) {
    super(element);
    this.path = path;
    this.all = all;
  }
  override toUniqueString(): string {
    return this.path;
  }
  override parent(): ElementInstance | null {
    const above = this.element.parent() ?? null;
    if (above) return this.all.find(above.id(), this.path);
    // The root of a reusable element lies where that is placed.
    const owner = this.path.split(':').slice(0, -1);
    const [placed = ''] = owner.at(-1)?.split(GROUP_ITEM_IDENTIFIER) ?? [];
    return placed ? this.all.find(placed, owner.join(':')) : null;
  }
  override find_instance_by_id(id: string | null): ElementInstance | null {
    return this.all.find(id, this.path);
  }
  override state(name: string): AuthorValue {
    return this.all.state(this.path, name);
  }
}
