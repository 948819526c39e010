import $ from 'jquery';
import { ResponsiveContainer } from '@/core/core_elements/components/ResponsiveContainer';
import {
  OldContainer,
  Container as OlderContainer,
} from '@/core/core_elements/legacy/responsive_v0/container';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Key } from '@/u/shared/async/k_async';
import type { WebElementInstance } from './instance/WebElementInstance';

/** Lays out the nodes that element types write as markup, inside one node. */
export interface Container {
  readonly container_canvas?: JQuery;
  /** What it has laid its children out for, if it does so for a width. */
  readonly container_width?: number;
  /** Makes the node of a child. */
  render(html: string): JQuery;
  /** Places the child. */
  add(instance: WebElementInstance, without_place?: boolean): void;
  /** Of a child that places itself. */
  add_to_instances(instance: WebElementInstance): void;
  /** Takes the child's node from the page, and keeps it. */
  detach(instance: WebElementInstance): void;
  create_child(owner: WebElementInstance, canvas: JQuery): Container;
  /** Once all children have their nodes. */
  initialize(): void;
  resize_width(width: number): void;
  set_height(instance: WebElementInstance, height: number, options?: HeightOptions): void;
  /** Turned once the children have their places. */
  ready_key(): Key;
  get_canvas(): JQuery | undefined;
  get_owner(): WebElementInstance | undefined;
  /** Ends the owner too. */
  destroy(): void;
  on?(event: 'resize_width', listener: (width: number) => void): void;
  removeListener?(event: 'resize_width', listener: (width: number) => void): void;
}

export interface HeightOptions {
  no_css_update?: boolean;
}

/** The container of a page's body, or of an element whose type has no component but children. */
export function make_container(element: GenericElement): Container {
  const body = $(document.body);
  if (element.is_responsive_v1()) return new ResponsiveContainer(undefined, body);
  const is_flowing = element.root()?.use_responsive_algorithm();
  return is_flowing ? new OlderContainer(undefined, body) : new OldContainer(undefined, body);
}
