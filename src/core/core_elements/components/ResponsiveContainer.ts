/*
 * Holds the instances of one container and the jQuery node that they lie in, and leaves the
 * placing to CSS, which autoruns write anew when what they read changes. The constructor prepares
 * the node; after that add takes the root or a child, sets up its styles and appends its node.
 * Containers made by create_child end together with the one that made them. Whatever is begun on
 * the way leaves its end with on_destroy, and destroy calls those ends once.
 */
import $ from 'jquery';
import { CONTAINER_CLASSES } from '@/constants/layouts';
import { LAYOUT_PROPERTIES, type LayoutEntry } from '@/core/layout_css';
import { editor_lib } from '@/editor/host';
import { autorun } from '@/u/shared/async/autorun';
import { type Key, MakeKey } from '@/u/shared/async/k_async';
import { is_debug_mode } from '@/u/shared/run_environment';
import type { Container, HeightOptions } from '@/web/containers';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { container_of_reusable, render } from '../legacy/responsive_v0/container';
import { containerLayoutStyling } from './layout_styling';
import { follow_place } from './placing';

const CONTAINER = 'kestro-r-container';
/** Below the content, so that the debugger hides nothing of it. */
const DEBUGGER_HEIGHT = 300;

type Callback = () => void;

/** Lays out a newer element whose children their types' hooks draw: the browser places them. */
export class ResponsiveContainer implements Container {
  owner_instance: WebElementInstance | undefined;
  readonly instances: Record<string, WebElementInstance> = {};
  readonly child_containers: ResponsiveContainer[] = [];
  readonly flow_created = MakeKey(null, 'flow created');
  readonly container_canvas: JQuery | undefined;
  readonly render = render;
  destroyed = false;
  private readonly ends: Callback[] = [];

  constructor(owner_instance?: WebElementInstance, canvas?: JQuery) {
    this.owner_instance = owner_instance;
    this.container_canvas = canvas;
    // Without an owner or a canvas it stays an empty container, whose layout_type is fixed.
    if (!owner_instance || !canvas) return;
    // With an extra wrapper the children go into a new div within the canvas. From here on
    // container_canvas is that div, and the canvas itself only gets the wrapper's class.
    if (owner_instance.run_mode() && owner_instance.element.should_add_extra_wrapper()) {
      canvas.addClass(`${CONTAINER}-wrapper`);
      this.container_canvas = $('<div>').appendTo(canvas);
    }
    const node = this.container_canvas as JQuery;
    node.addClass(CONTAINER);
    if (is_debug_mode() && owner_instance.element.type() === 'Page') {
      // Padding makes a node longer only if its height follows the content. A fixed one is given a
      // greater height instead: 500 becomes 800.
      if (this.layout_type() !== 'fixed') node.css('padding-bottom', DEBUGGER_HEIGHT);
      else node.css('height', (node.height() ?? 0) + DEBUGGER_HEIGHT);
    }
    this.autorun(() => {
      // The layout may have changed since the last run, so the classes of every layout go before
      // the present ones are added.
      node.removeClass(CONTAINER_CLASSES).addClass(this.layout()?.classes ?? '');
      node.css(containerLayoutStyling(owner_instance) as JQuery.PlainObject);
    });
  }

  layout_type(): string {
    return this.owner_instance?.element.container_layout() ?? 'fixed';
  }
  layout(): LayoutEntry | undefined {
    return LAYOUT_PROPERTIES[this.layout_type()];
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
  to_canvas({ drawn_node }: WebElementInstance): JQuery | undefined {
    return drawn_node;
  }

  create_child(owner: WebElementInstance, canvas: JQuery): Container {
    // A reusable element may bring its own container, which is given back as it is. Only those
    // made here are noted as children and ended by destroy.
    const of_reusable = container_of_reusable(owner, canvas);
    if (of_reusable) return of_reusable;
    const container = new ResponsiveContainer(owner, canvas);
    this.child_containers.push(container);
    return container;
  }
  initialize(): void {
    // Turns the key that ready_key gives out, for those who wait until the container is there.
    this.flow_created.turn();
  }

  add(instance: WebElementInstance): void {
    const { element, drawn_node } = instance;
    // The root gets its own styles and isn't put among the instances. An element that isn't added
    // to containers is left alone, and its node isn't appended.
    if (element.is_root()) this.setup_root(instance);
    else if (element.added_to_container()) {
      this.add_to_instances(instance);
      this.setup_element(instance);
    } else return;
    if (drawn_node) this.container_canvas?.append(drawn_node);
  }
  add_to_instances(instance: WebElementInstance): void {
    // Kept by element id, so a second instance of the same element takes the place of the first.
    this.instances[instance.element_id()] = instance;
  }
  remove_from_instances(instance: WebElementInstance): void {
    delete this.instances[instance.element_id()];
  }
  detach({ drawn_node }: WebElementInstance): void {
    drawn_node?.detach();
  }
  setup_element(instance: WebElementInstance): void {
    const followed = follow_place(instance);
    this.on_destroy(() => {
      for (const one of followed) one.destroy();
    });
  }
  setup_root(instance: WebElementInstance): void {
    instance.drawn_node?.css({ 'z-index': 2, position: 'relative' });
    this.autorun(() => instance.drawn_node?.css(this.root_css(instance)));
  }
  root_css(instance: WebElementInstance): JQuery.PlainObject {
    const root = instance.element.root();
    // Here the limits come after the width, so a width among them wins over the one above.
    return {
      width: instance.run_mode() ? '100%' : editor_lib().design_tab.root_width(),
      ...root?.root_limits(),
    };
  }

  // The browser does the rest.
  resize_width(): void {}
  set_height({ drawn_node }: WebElementInstance, height: number, _options?: HeightOptions): void {
    drawn_node?.css('height', height);
  }

  /** It ends with the container. */
  autorun(fn: () => unknown): void {
    // In destroy the flag is set before the ends are called. A run that falls in between does
    // nothing, rather than work with an owner that is already gone.
    const running = autorun(() => {
      if (!this.destroyed) fn();
    });
    this.on_destroy(() => running.destroy());
  }
  on_destroy(end: Callback): void {
    // Once the container is destroyed nobody goes through the list again, so an end that comes
    // late is called at once.
    if (this.destroyed) end();
    else this.ends.push(end);
  }
  destroy(): void {
    if (this.destroyed) return;
    // Set before anything else: if ending the owner or a child leads back here, the second call
    // returns at once.
    this.destroyed = true;
    this.owner_instance?.destroy();
    this.owner_instance = undefined;
    for (const container of this.child_containers) container.destroy();
    for (const end of this.ends) end();
  }
}
export default ResponsiveContainer;
