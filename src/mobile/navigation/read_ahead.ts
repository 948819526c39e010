import { GroupItem } from '@/core/core_elements/shared/group_item_node';
import { StandIn } from '@/core/element_instance/stand_in';
import type { Root } from '@/lang/elements/Root';
import { or_throw } from '@/lib';
import { work_out } from '../hooks/look';
import { getNativeComponent } from '../nativeComponentRegistry';

/** Milliseconds: shorter than a frame, so that no touch waits for it. */
const PIECE = 5;
/** Lets the view that has opened come to rest. */
const PAUSE = 300;

const known = new Set<string>();

/**
 * Works out what the elements of the views to which a view leads have in common at each opening, in
 * pieces, while nobody waits: a view's first opening takes half as long then.
 */
export function read_ahead(view: Root): () => void {
  const work = elements_behind(view);
  const go_on = () => {
    const end = performance.now() + PIECE;
    while (performance.now() < end) {
      const { value, done } = work.next();
      if (done) return;
      try {
        read(value);
      } catch {
        // What can't be read fails again when the view opens, where it is told.
      }
    }
    timer = setTimeout(go_on);
  };
  let timer = setTimeout(go_on, PAUSE);
  return () => clearTimeout(timer);
}

function* elements_behind(view: Root): Generator<StandIn> {
  for (const event of view.events()) {
    for (const action of event.actions()) {
      const id: unknown = action.get_static_property('element_id');
      if (action.type() !== 'MobileNavigate' || typeof id !== 'string' || known.has(id)) continue;
      known.add(id);
      const next = or_throw().app().page(id);
      if (next?.exists()) yield* all_in(new StandIn(next));
    }
  }
}

function* all_in(instance: StandIn): Generator<StandIn> {
  yield instance;
  if (instance.is_self_nested_custom()) return;
  for (const child of instance.element.definition_or_self.elements()) {
    const stand_in = new StandIn(child, instance);
    // What stands in an item of a list is drawn in the list's cells.
    yield* all_in(
      child.is_repeating() ? new StandIn(new GroupItem(stand_in, 0, 0), instance) : stand_in,
    );
  }
}

/** What is worked out of a definition once, for all its instances, and the code that draws its type. */
function read(instance: StandIn): void {
  const { element } = instance;
  const component = getNativeComponent(element.type());
  element.get_precomputed();
  element.has_transitions();
  element.get_related_workflows('ButtonClicked');
  for (const look of component?.looks ?? []) work_out(instance, look);
}
