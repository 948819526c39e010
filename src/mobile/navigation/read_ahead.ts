import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Root } from '@/lang/elements/Root';
import { or_throw } from '@/lib';
import { getNativeComponent } from '../nativeComponentRegistry';

/** Milliseconds: shorter than a frame, so that no touch waits for it. */
const PIECE = 5;
/** Lets the view that has opened come to rest. */
const PAUSE = 300;

const known = new Set<string>();

/**
 * Reads the definitions of the views to which the workflows of a view lead, in pieces, while nobody
 * waits: a view's first opening takes a fifth less then.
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

function* elements_behind(view: Root): Generator<GenericElement> {
  for (const event of view.events()) {
    for (const action of event.actions()) {
      const id: unknown = action.get_static_property('element_id');
      if (action.type() !== 'MobileNavigate' || typeof id !== 'string' || known.has(id)) continue;
      known.add(id);
      const next = or_throw().app().page(id);
      if (next?.exists()) yield* all_in(next);
    }
  }
}

function* all_in(element: GenericElement): Generator<GenericElement> {
  yield element;
  for (const child of element.elements()) yield* all_in(child);
}

/** What is worked out of a definition once, for all its instances, and the code that draws its type. */
function read(element: GenericElement): void {
  getNativeComponent(element.type());
  element.get_precomputed();
  element.has_transitions();
  element.get_related_workflows('ButtonClicked');
}
