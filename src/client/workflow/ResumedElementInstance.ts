import type { ElementInstance } from '@/core/element_instance';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { or_throw } from '@/lib';

/**
 * Stands for an element of a run that goes on when the element is gone from the page. What it held is
 * among the run's frozen values, under keys that name it.
 */
export class ResumedElementInstance {
  private readonly dehydrated: string;
  private readonly id: string;

  constructor(dehydrated: string, id: string) {
    this.dehydrated = dehydrated;
    this.id = id;
  }

  get element(): GenericElement {
    return or_throw().app().element(this.id) as GenericElement;
  }
  element_id(): string {
    return this.id;
  }
  dehydrate(): string {
    return this.dehydrated;
  }
  find_instance_by_id(id: string): ElementInstance | null {
    return this.root_instance()?.find_instance_by_id(id) ?? null;
  }
  /** Nobody has read it before the page was left. */
  state(): undefined {}
  is_visible(): boolean {
    return false;
  }
  root_instance(): ElementInstance | undefined {
    const { element, native_bridge } = or_throw();
    return element.get_page() ?? native_bridge?.currentView;
  }
}
