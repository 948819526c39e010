import type { ElementInstance } from '@/core/element_instance';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { OwnerError } from '@/u/shared/errors';

/** Lays out the nodes that element types write as markup, inside one node. */
export interface Container {
  readonly container_canvas?: JQuery;
  /** Makes the node of a child. */
  render(html: string): JQuery;
  /** Places the child. */
  add(instance: ElementInstance): void;
  create_child(owner: ElementInstance, canvas: JQuery): Container;
  /** Once all children have their nodes. */
  initialize(): void;
  set_height(instance: ElementInstance, height: number, options?: HeightOptions): void;
  get_owner(): ElementInstance | undefined;
  on?(event: 'resize_width', listener: (width: number) => void): void;
  removeListener?(event: 'resize_width', listener: (width: number) => void): void;
}

export interface HeightOptions {
  no_css_update?: boolean;
}

/** The container of a page's body, or of an element whose type has no component but children. */
export function make_container(element: GenericElement): Container {
  const name = element.get_name(true);
  throw new OwnerError(`"${name}" needs the older layout, which web pages can't draw yet`);
}
