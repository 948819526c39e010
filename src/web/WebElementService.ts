import { createComponent } from 'solid-js';
import { render } from 'solid-js/web';
import { CSS_FLAG, ROOT_CLASS } from '@/constants/stylesheet';
import { RenderElement } from '@/core/core_elements/components/RenderElement';
import { checkNonDeferrable } from '@/core/core_elements/core_elements_utilities/deferred_drawing';
import type { ElementInstance } from '@/core/element_instance';
import type { Page } from '@/lang/elements/Page';
import { or_throw } from '@/lib';
import { measure_initial_draw } from '@/monitoring/element_performance_counts';
import { addEpochLabels, traceSpan } from '@/monitoring/performance';
import { SPANS } from '@/monitoring/performance_names';
import { ElementService } from '@/services/client/element_service';
import { WaitFor } from '@/u/shared/async/k_async';
import { make_container } from './containers';
import { may_come_in_pieces } from './instance/pieces';
import { WebElementInstance } from './instance/WebElementInstance';

/** From this runtime version on, components draw all pages. */
const DRAWS_WITH_COMPONENTS = 21;

/** Nobody waits for what he can't see; above the fold that is also what begins below the window. */
function shouldSkip(instance: ElementInstance, entire: boolean): boolean {
  if (!instance.is_visible(true)) return true;
  const { drawn_node, draw_signal } = instance as WebElementInstance;
  if (entire) return false;
  const node = drawn_node?.[0];
  if (!node) return !draw_signal.is_on;
  return node.getBoundingClientRect().top + scrollY >= innerHeight;
}

/** Draws the page that the browser shows. */
export class WebElementService extends ElementService {
  /** The page is drawn by components. */
  new_rendering = false;
  _page: WebElementInstance | undefined = undefined;

  constructor() {
    super({ shouldSkip });
  }

  override get_page(): WebElementInstance | undefined {
    return this._page;
  }

  /** Whoever waits for all of a page waits for its last piece. */
  override _check_if_page_is_done(
    instance: ElementInstance,
    entire: boolean,
    first?: boolean,
  ): boolean {
    const { pieces } = instance as WebElementInstance;
    if (!entire || !pieces || pieces.is_whole.is_turned()) {
      return super._check_if_page_is_done(instance, entire, first);
    }
    WaitFor(pieces.is_whole, () => super._check_if_page_is_done(instance, entire));
    return false;
  }

  display(page: Page): void {
    addEpochLabels({ responsive_version: page.get_responsive_version() });
    checkNonDeferrable(page);
    const instance = new WebElementInstance(page, 'run');
    instance.split_namespace();
    instance.register();
    this._page = instance;
    const { name, type } = SPANS.page_draw;
    const labels = measure_initial_draw({ deferred_drawing_enabled: true }, () =>
      traceSpan(name, type, () => this.draw(instance)),
    );
    addEpochLabels({ ...labels });
    setTimeout(() => this.ready_key.turn());
  }

  private draw(page: WebElementInstance): void {
    this.new_rendering = draws_with_components(page);
    if (this.new_rendering) use_stylesheet();
    if (this.new_rendering && page.element.is_responsive_v1()) {
      // What is to be drawn is known before the components are made: then each is made in its place.
      page.create_draw_signals();
      if (may_come_in_pieces(page)) page.start_in_pieces();
      else page.start_draw_tree();
      page.on_destroy(render_into(document.body, [page]));
      page.pieces?.go_on();
    } else {
      page.create_skeleton(make_container(page.element));
      page.start_draw_tree();
    }
    page.ensure_drawn();
  }

  /** Draws what a reusable element holds, where an older page places it. */
  render_new_reusable(instance: WebElementInstance, canvas: JQuery): void {
    const node = canvas[0];
    const children = instance.children;
    if (node) instance.on_destroy(render_into(node, children));
  }
}

/** Gives what ends the drawing. */
const render_into = (node: HTMLElement, instances: readonly WebElementInstance[]): (() => void) =>
  render(() => instances.map((instance) => createComponent(RenderElement, { instance })), node);

function draws_with_components({ element }: WebElementInstance): boolean {
  const { app, kestro_version, location } = or_throw();
  const version = kestro_version();
  return (
    version >= DRAWS_WITH_COMPONENTS ||
    (version === DRAWS_WITH_COMPONENTS - 1 &&
      !!element.get_static_property('page_version_21_upgrade')) ||
    app().has_feature_enabled('new_elements_rendering') ||
    'new_elements_rendering' in location.get_query()
  );
}

/** A page that was rendered ahead brings rules for its elements, and the values that they rest on. */
function use_stylesheet(): void {
  const { body, documentElement } = document;
  const is_in_force = !!getComputedStyle(body).getPropertyValue(CSS_FLAG);
  if (!is_in_force) globalThis._kestro_watcher_cache = undefined;
  else if (globalThis._kestro_watcher_cache) documentElement.classList.add(ROOT_CLASS);
}
