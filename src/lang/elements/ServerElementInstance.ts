/*
 * Stands in for an element's running instance while its component's properties are computed on the
 * server. compute_properties prepares visibility and one level of children, then passes this
 * instance to the component. States live in a map of this instance alone, while lookups by id
 * climb through the parent link. Reads of state, visibility or animation raise one shared flag,
 * which nothing here lowers again.
 */
import { STATE_NOT_READY } from '@/constants/elements';
import { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { incremental_for_each } from '@/u/shared/incremental';
import type { GenericElement } from './GenericElement';

/** Computes the properties of an element's web component on the server. */
export class ServerElementInstance extends ElementInstance {
  readonly cached_server_props: Record<string, unknown> = {};
  /** True once a state or a visibility was read: the computed properties hold for this run only. */
  dynamic_catcher = false;
  private readonly states = new Map<string, AuthorValue>();

  constructor(element: GenericElement, parent?: ServerElementInstance) {
    super(element, ElementInstance.modes.RUN);
    this._parent = parent;
  }

  /** Sets the state when a value is given, else reads it; `raw` leaves a function uncalled. */
  override state(name: string, value?: AuthorValue, raw = false): AuthorValue {
    // Passing undefined is always a read, so a state can be set to null but never back to
    // undefined.
    if (value !== undefined) {
      this.states.set(name, value);
      return undefined;
    }
    // Raised before the check below, so the flag stands even when the read throws.
    this.dynamic_catcher = true;
    const stored = this.states.get(name);
    if (stored === STATE_NOT_READY) throw new Error();
    return typeof stored === 'function' && !raw ? stored() : stored;
  }

  compute_properties(): AuthorValue {
    const { solid_component, create_server_children } = this.element.E;
    if (!solid_component) return null;
    this._update_visible();
    this.mark_solid_initialized();
    const children: ServerElementInstance[] = [];
    this.children = children;
    if (this.element.can_have_children()) {
      if (create_server_children) create_server_children(this);
      else {
        incremental_for_each(this.element.elements().to_array(), (element: GenericElement) => {
          // The child is only linked here; its own properties are not computed in this loop.
          children.push(new ServerElementInstance(element, this));
        });
      }
    }
    return solid_component.computeProperties(this);
  }

  override find_instance_by_id(id: string | null): ElementInstance | null {
    if (id === null) return null;
    // The own namespace is asked first, so on equal ids the nearest one wins.
    return this.get_namespace()?.get(id) ?? this._parent?.find_instance_by_id(id) ?? null;
  }

  override is_visible(): boolean {
    this.dynamic_catcher = true;
    return this.element.is_visible_on_page_load();
  }
  override is_visible_me(): boolean {
    return this.is_visible();
  }
  override is_animating(): boolean {
    this.dynamic_catcher = true;
    return false;
  }
}
