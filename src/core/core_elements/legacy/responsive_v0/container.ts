import { EventEmitter } from 'eventemitter3';
import $ from 'jquery';
import { or_throw } from '@/lib';
import { type Key, MakeKey, WaitFor } from '@/u/shared/async/k_async';
import { own } from '@/u/shared/k_object';
import type { Container as AnyContainer, HeightOptions } from '@/web/containers';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { width_left } from '../../shared/resize_container_width';
import type { DisplayLine } from './display_lines';
import { FixedLayout } from './fixed_layout';
import { FlowLayout, line_height } from './flow_layout';
import type { Box } from './indexes';
import { type BoxMargins, margins_around } from './margin_records';
import { missing_index } from './missing_index';
import { tab_container } from './tab_container';

/*
 * Pages of the older layout know the place where the author drew each element, and the editor stores
 * beside the elements (`responsive_data`) what stands with what. A container lays out what one element
 * holds: in lines that break as the window gets narrower, or at fixed places. What grows tells its
 * container through `set_height`, which moves what stands below. Containers write and never measure, and
 * texts are measured together (`shared/fitting`), so a page is laid out a few times, however large it is.
 * Newer pages whose elements hooks draw have a container, too, which leaves the places to the browser.
 */

type MakeContainer = new (owner: WebElementInstance, canvas: JQuery) => AnyContainer;

let ResponsiveContainer: MakeContainer | undefined;

/** Tells who lays out reusable elements of the newer layout on older pages. */
export function set_responsive_container(container: MakeContainer): void {
  ResponsiveContainer = container;
}

/** A reusable element is laid out as its definition asks, whatever the page around it does. */
export function container_of_reusable(
  owner: WebElementInstance,
  canvas: JQuery,
): AnyContainer | undefined {
  const definition = owner.element.E.custom_definition?.()?.root();
  if (!definition) return undefined;
  if (definition.get_responsive_version() > 0 && ResponsiveContainer) {
    return new ResponsiveContainer(owner, canvas);
  }
  return definition.use_responsive_algorithm()
    ? new Container(owner, canvas)
    : new OldContainer(owner, canvas);
}

export const render = (html: string): JQuery => $(html).addClass('kestro-element');

const tell = (owner: WebElementInstance | undefined, message: string, ...args: unknown[]) => {
  if (owner?.supports_message(message)) owner.message(message, ...args);
};

/** Lays out an element that follows the width of its page. */
export class Container extends EventEmitter<{ resize_width: [number] }> implements AnyContainer {
  readonly owner_instance: WebElementInstance | undefined;
  readonly container_canvas: JQuery | undefined;
  readonly instances: Record<string, WebElementInstance> = {};
  readonly child_containers: Container[] = [];
  readonly flow_created = MakeKey(null, 'flow created');
  readonly render = render;
  destroyed = false;
  private layout: FlowLayout;

  constructor(owner_instance?: WebElementInstance, canvas?: JQuery) {
    super();
    this.owner_instance = owner_instance;
    this.container_canvas = canvas;
    this.layout = new FlowLayout(canvas, owner_instance?.element.get_responsive_data(), {
      shows_all: () =>
        or_throw().kestro_version() >= 2 && !!owner_instance?.get_static_property('fixed_width'),
      grows: (movement) => tell(owner_instance, 'child_movement', movement),
    });
  }

  ready_key(): Key {
    return this.flow_created;
  }
  get_canvas(): JQuery | undefined {
    return this.container_canvas;
  }
  get_owner(): WebElementInstance | undefined {
    return this.owner_instance;
  }
  get container_width(): number | undefined {
    return this.layout.width;
  }

  create_child(owner: WebElementInstance, canvas: JQuery): AnyContainer {
    const of_reusable = container_of_reusable(owner, canvas);
    if (of_reusable) return of_reusable;
    const container = new Container(owner, canvas);
    this.child_containers.push(container);
    return container;
  }
  initialize(): void {
    if (this.owner_instance) tab_container(this.owner_instance);
  }

  add(instance: WebElementInstance): void {
    if (instance.element.is_root()) {
      const canvas = instance.drawn_node?.css({ 'z-index': 2, position: 'absolute' });
      if (canvas) this.container_canvas?.append(canvas);
      return;
    }
    const id = instance.element_id();
    const element = own(this.layout.index.elements, id);
    if (!element) return;
    this.instances[id] = instance;
    this.layout.add(instance, element);
  }
  add_to_instances(instance: WebElementInstance): void {
    const { element } = instance;
    const id = instance.element_id();
    this.instances[id] = instance;
    const size = { iw: element.get_width(), ih: element.get_height() };
    this.layout.index.elements[id] ??= { ...size, il: 0, it: 0, mw: 0, instance };
  }
  detach({ drawn_node }: WebElementInstance): void {
    drawn_node?.detach();
  }

  resize_width(width: number): void {
    if (this.destroyed || width === this.layout.width) return;
    this.layout.resize(width);
    this.flow_created.turn();
    this.emit('resize_width', width);
  }
  set_height(instance: WebElementInstance, height: number, options: HeightOptions = {}): void {
    const element = own(this.layout.index.elements, instance.element_id());
    if (!element) throw missing_index(instance);
    this.layout.set_height(element, height, !options.no_css_update);
  }

  destroy(): void {
    if (this.destroyed) return;
    this.destroyed = true;
    this.owner_instance?.destroy();
    for (const instance of Object.values(this.instances)) instance.destroy();
    for (const container of this.child_containers) container.destroy();
    this.layout = new FlowLayout(undefined, null, { shows_all: () => true, grows() {} });
  }

  // What the editor asks of a layout.

  to_canvas({ drawn_node }: WebElementInstance): JQuery | undefined {
    return drawn_node;
  }
  /** The container that has the element, among this one and those inside it. */
  search_for_element(id: string): Container | undefined {
    if (this.destroyed) return undefined;
    if (Object.hasOwn(this.layout.index.elements, id)) return this;
    for (const container of this.child_containers) {
      const found = container.search_for_element(id);
      if (found) return found;
    }
    return undefined;
  }
  get_element_box(id: string, get_instance: true): WebElementInstance | undefined;
  get_element_box(id: string, get_instance?: false): Box | undefined;
  get_element_box(id: string, get_instance = false): WebElementInstance | Box | undefined {
    const found = this.search_for_element(id);
    if (get_instance) return found?.instances[id];
    const { elements, boxes } = found?.layout.index ?? {};
    return boxes?.[elements?.[id]?.box ?? ''];
  }
  get_margin_info(id: string): BoxMargins | undefined {
    // All cells of a list are laid out alike.
    if (this.owner_instance?.element.type() === 'RepeatingGroup') {
      return this.child_containers[0]?.get_margin_info(id);
    }
    const found = this.search_for_element(id);
    const box = found?.get_element_box(id);
    const line = found?.layout.lines.find(({ boxes }) => boxes.some((one) => one.box === box));
    return line && box && margins_around(box, line, found?.container_width ?? 0);
  }
  get_hidden_elements(): string[] {
    const inside = this.child_containers.flatMap((container) => container.get_hidden_elements());
    return [...this.layout.hidden, ...inside];
  }
  get_all_instances(): WebElementInstance[] {
    const inside = this.child_containers.flatMap((container) => container.get_all_instances());
    return [...Object.values(this.instances), ...inside];
  }
  get_display_line_top({ idx, top_margin }: DisplayLine): number {
    const before = this.layout.lines.slice(0, idx);
    return before.reduce((sum, line) => sum + line.top_margin + line_height(line), top_margin);
  }
  get_display_line_height(line: DisplayLine): number {
    return line_height(line);
  }
}

/** Lays out an element whose children keep their places and sizes. */
export class OldContainer implements AnyContainer {
  owner_instance: WebElementInstance | undefined;
  readonly container_canvas: JQuery | undefined;
  readonly is_initialized = MakeKey(null, 'container initialized');
  readonly render = render;
  private readonly layout: FixedLayout;

  constructor(owner_instance?: WebElementInstance, canvas?: JQuery) {
    this.owner_instance = owner_instance;
    this.container_canvas = canvas;
    this.layout = new FixedLayout(owner_instance?.element.get_responsive_data(), {
      grows: (movement) => tell(owner_instance, 'child_movement', movement),
      stretches: (stripe, movement) => tell(owner_instance, 'movement_in_stripe', stripe, movement),
    });
  }

  ready_key(): Key {
    return this.is_initialized;
  }
  get_canvas(): JQuery | undefined {
    return this.container_canvas;
  }
  get_owner(): WebElementInstance | undefined {
    return this.owner_instance;
  }
  create_child(owner: WebElementInstance, canvas: JQuery): AnyContainer {
    const of_reusable = container_of_reusable(owner, canvas);
    of_reusable?.resize_width(width_left(canvas, owner.element.get_width()));
    return of_reusable ?? new OldContainer(owner, canvas);
  }
  initialize(): void {
    if (this.owner_instance) tab_container(this.owner_instance);
    this.is_initialized.turn();
  }

  /** One that the editor gave no place goes where its author drew it, if the caller asks for that. */
  add(instance: WebElementInstance, as_drawn = false): void {
    const canvas = instance.drawn_node;
    const element = own(this.layout.index.elements, instance.element_id());
    if (element) {
      if (canvas) this.container_canvas?.append(canvas);
      this.layout.add(instance, element);
    } else if (as_drawn) instance.wait_for_visible_lite(() => place_as_drawn(instance));
  }
  add_to_instances(): void {}
  detach({ drawn_node }: WebElementInstance): void {
    drawn_node?.detach();
  }
  resize_width(): void {}
  set_height(instance: WebElementInstance, height: number, options: HeightOptions = {}): void {
    WaitFor(this.is_initialized, () => {
      const element = own(this.layout.index.elements, instance.element_id());
      if (element) this.layout.set_height(element, height, !options.no_css_update);
      else if (!options.no_css_update) instance.drawn_node?.css('height', height);
    });
  }

  destroy(): void {
    this.owner_instance?.destroy();
    this.owner_instance = undefined;
  }
}

function place_as_drawn({ element, drawn_node }: WebElementInstance): void {
  drawn_node?.css({
    position: 'absolute',
    'z-index': element.get_zindex() ?? '',
    left: element.get_left(),
    top: element.get_top(),
    width: element.get_width(),
    height: element.get_height(),
  });
}
