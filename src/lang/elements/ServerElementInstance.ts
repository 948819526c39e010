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
  readonly _parent: ServerElementInstance | undefined;
  children: ServerElementInstance[] = [];
  private readonly states = new Map<string, AuthorValue>();

  constructor(element: GenericElement, parent?: ServerElementInstance) {
    super(element, ElementInstance.modes.RUN);
    this._parent = parent;
  }

  /** Sets the state when a value is given, else reads it; `raw` leaves a function uncalled. */
  state(name: string, value?: AuthorValue, raw = false): AuthorValue {
    if (value !== undefined) {
      this.states.set(name, value);
      return undefined;
    }
    this.dynamic_catcher = true;
    const stored = this.states.get(name);
    if (stored === STATE_NOT_READY) throw new Error();
    return typeof stored === 'function' && !raw ? stored() : stored;
  }

  compute_properties(): AuthorValue {
    const { solid_component, create_server_children } = this.element.E;
    if (!solid_component) return null;
    const lifecycle = this as AuthorValue;
    lifecycle._update_visible();
    lifecycle.mark_solid_initialized();
    this.children = [];
    if (this.element.can_have_children()) {
      if (create_server_children) create_server_children(this);
      else {
        incremental_for_each(this.element.elements().to_array(), (element: GenericElement) => {
          this.children.push(new ServerElementInstance(element, this));
        });
      }
    }
    return solid_component.computeProperties(this);
  }

  find_instance_by_id(id: string | null): ServerElementInstance | null {
    if (id === null) return null;
    const namespace: Map<string, ServerElementInstance> | null = (
      this as AuthorValue
    ).get_namespace();
    return namespace?.get(id) ?? this._parent?.find_instance_by_id(id) ?? null;
  }

  is_visible(): boolean {
    this.dynamic_catcher = true;
    return this.element.is_visible_on_page_load();
  }
  is_visible_me(): boolean {
    return this.is_visible();
  }
  is_animating(): boolean {
    this.dynamic_catcher = true;
    return false;
  }
}
