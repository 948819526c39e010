import type { ElementInstance } from '@/core/element_instance';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { or_throw } from '@/lib';

/** Stands for the element of a run that goes on when the element is gone from the page. */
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
  find_instance_by_id(): null {
    return null;
  }
  root_instance(): ElementInstance | undefined {
    const { element, native_bridge } = or_throw();
    return element.get_page() ?? native_bridge?.currentView;
  }
}
