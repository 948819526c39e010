import { mustRegisterId } from '@/core/core_elements/core_elements_utilities/deferred_drawing';
import { type Dimension, ElementInstance, type InstanceMode } from '@/core/element_instance';
import { lifecycle_statuses, reach } from '@/core/element_instance/lifecycle';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { make_partial_expression_evaluator } from '@/lang/evaluation/expression_eval';
import { type DrawReason, record_lifecycle } from '@/monitoring/element_performance_counts';
import { autorun_top, type BoxClass } from '@/u/shared/async/autorun';
import { UnexpectedError } from '@/u/shared/errors';
import type { Container, HeightOptions } from '../containers';
import { stop_effect } from '../effects';
import * as canvas from './canvas';
import { DrawSignal } from './draw_signal';
import * as drawing from './drawing';
import type { Pieces } from './pieces';
import { first_pointer_state } from './pointer';
import * as showing from './showing';
import * as sizing from './sizing';
import * as skeletons from './skeletons';
import {
  get_transition_css,
  get_transition_styling,
  type TransitionCollector,
} from './transitions';
import { ensure_visible, wait_for_visible } from './waiting';

type Callback = () => void;

/**
 * An element that a web page shows, with its node of the document. On newer pages the component of
 * its type draws it as soon as its draw signal is on, on older ones the type's own hooks do.
 */
export class WebElementInstance extends ElementInstance {
  declare _parent: WebElementInstance | null | undefined;

  /** Its node, as jQuery has it; "destroyed" in the end. */
  canvas: JQuery | 'destroyed' | undefined = undefined;
  /** Where the older layout placed it, and where it places its children. */
  container: Container | undefined = undefined;
  child_container: Container | undefined = undefined;

  readonly draw_signal = new DrawSignal();
  _is_drawing = false;
  _has_begun_children = false;
  /** Of a long page. */
  pieces: Pieces | undefined = undefined;
  _first_draw_cbs: Callback[] | undefined = undefined;

  _sizing_setup = false;
  _old_width: number | undefined = undefined;
  _dimension_boxes: { [dimension in Dimension]?: BoxClass<number> } | undefined = undefined;
  /** How often `wait_for_visible` has looked in vain. */
  _wait_for_visible_polls = 0;
  private _is_style_preview = false;

  constructor(element: GenericElement, mode: InstanceMode) {
    super(element, mode);
    record_lifecycle('Constructed');
  }

  override register_self(parent?: ElementInstance | null): void {
    if (!this.is_registered) record_lifecycle('Registered');
    super.register_self(parent);
  }
  override parent(): WebElementInstance | null | undefined {
    return this._parent ?? (this.container?.get_owner() as WebElementInstance | undefined);
  }
  override get is_placed(): boolean {
    return !this.edit_mode() || !!this.container || this.is_solid_initialized;
  }
  override get children(): WebElementInstance[] {
    return super.children as WebElementInstance[];
  }
  override set children(children: WebElementInstance[] | undefined) {
    super.children = children;
  }
  protected override registers_at_once(): boolean {
    return super.registers_at_once() || mustRegisterId(this.element_id());
  }

  // Its life.

  override get is_ready(): boolean {
    if (!this.element.can_defer_drawing()) return this.is_drawn;
    return this.has_skeleton || this.is_solid_initialized;
  }
  private tell_if_ready(): void {
    if (this.is_ready) reach(this, 'is_ready');
  }
  override mark_skeleton_ready(): void {
    super.mark_skeleton_ready();
    this.tell_if_ready();
  }
  override mark_solid_initialized(): void {
    super.mark_solid_initialized();
    this.tell_if_ready();
  }
  mark_drawn(): void {
    if (this.is_drawn) return;
    this.status |= lifecycle_statuses.DRAWN;
    drawing.count_drawn(this);
    this.tell_if_ready();
    this.run_draw_cbs();
  }
  override mark_children_registered(): void {
    super.mark_children_registered();
    if (this.is_solid_initialized) drawing.prepare_children(this);
  }

  // Its nodes.

  get_canvas(): WebElementInstance['canvas'] {
    return this.canvas;
  }
  /** In the editor a node of the canvas wraps that of the element. */
  get_outer_canvas(): JQuery | undefined {
    const node = this.drawn_node;
    return this.edit_mode() ? node?.parent() : node;
  }
  get_children_canvas(): JQuery | undefined {
    return this.element.E.get_children_canvas?.(this);
  }
  /** The canvas, as long as it is a node. */
  get drawn_node(): JQuery | undefined {
    return this.canvas === 'destroyed' ? undefined : this.canvas;
  }
  get legacy_container(): Container {
    if (!this.container) throw new UnexpectedError('Container not set');
    return this.container;
  }
  position_canvas(node = this.drawn_node): void {
    if (node) this.element.E.position_canvas?.(node, this);
  }
  attach_to_body(): boolean {
    const { attach_to_body } = this.element.E;
    const answer = attach_to_body instanceof Function ? attach_to_body(this) : attach_to_body;
    return answer ?? !this.element.added_to_container();
  }
  get_html(): string {
    return this.element.E.get_html?.(this) ?? '';
  }
  setup_canvas_hooks(): void {
    canvas.setup_canvas_hooks(this);
  }
  /** For the workflow debugger: the value of an expression up to one of its steps. */
  get_partial() {
    return make_partial_expression_evaluator(this.prop_eval_context());
  }
  _set_immediate(fn: Callback): void {
    this.setTimeout(fn, 0);
  }

  // Its size.

  override _first_size(state: `current_${Dimension}`): number {
    this.setup_sizing();
    return this.state(state, undefined, true);
  }
  override _first_pointer_state(state: 'is_pressed' | 'is_hovered'): boolean {
    return first_pointer_state(this, state);
  }
  override _dimension_box(dimension: Dimension, value?: number): number {
    return sizing.dimension_box(this, dimension, value);
  }
  notify_width(width: number): void {
    this._dimension_box('width', width);
    this.element.E.notify_width?.(this, width);
  }
  set_height(height: number, options?: HeightOptions): void {
    sizing.set_height(this, height, options);
  }
  setup_sizing(): void {
    sizing.setup_sizing(this);
  }
  _observe_canvas(): void {
    sizing.observe_canvas(this);
  }
  on_resize(callback: (width: number) => void): void {
    sizing.on_resize(this, callback);
  }

  // Its drawing.

  /** For the road of components: from now on its draw signal tells when it is to be drawn. */
  create_draw_signals(): void {
    drawing.create_draw_signals(this);
  }
  /** For the older road: makes its node, and those of everything in it. */
  create_skeleton(container: Container): void {
    skeletons.create_skeleton(this, container);
  }
  create_child_skeletons(container: Container): void {
    skeletons.create_child_skeletons(this, container);
  }
  start_draw_tree(): void {
    drawing.start_draw_tree(this);
  }
  start_in_pieces(): void {
    drawing.start_in_pieces(this);
  }
  handle_individual_draw(): void {
    drawing.handle_individual_draw(this);
  }
  do_size_only_draw(): void {
    drawing.do_size_only_draw(this);
  }
  do_draw(reason: DrawReason): void {
    drawing.do_draw(this, reason);
  }
  start_child_drawing(): void {
    drawing.start_child_drawing(this);
  }
  ensure_drawn(): void {
    drawing.ensure_drawn(this);
  }
  initialize(): void {
    if (this.is_drawn) throw new UnexpectedError('can only call initialize once');
    autorun_top(() => this.element.E.initialize?.(this));
  }
  initialize_canvas(): void {
    this.initialize();
    this.setup_canvas_hooks();
    this.mark_drawn();
  }
  wait_for_first_draw(callback: Callback): void {
    if (this.is_drawn) {
      callback();
      return;
    }
    this._first_draw_cbs ??= [];
    this._first_draw_cbs.push(callback);
  }
  run_draw_cbs(): void {
    const waiting = this._first_draw_cbs;
    this._first_draw_cbs = undefined;
    for (const callback of waiting ?? []) callback();
  }
  /** Has it drawn where that is still to be done, and calls back with its node. */
  with_canvas(callback: (node: JQuery) => void): void {
    this.ensure_drawn();
    this.wait_for_first_draw(() => callback(this.canvas as JQuery));
  }
  /** Whether the component of its type draws it. */
  rendering_using_solid(): boolean {
    return drawing.rendering_using_solid(this);
  }

  // To be seen, or not.

  _display_me(): void {
    showing.display_node(this);
  }
  _hide_me(): void {
    showing.hide_node(this);
  }
  get_hidden_css(): JQuery.PlainObject {
    return showing.hidden_css(this);
  }
  override do_show(fields?: AuthorValue, animation?: AuthorValue, animate = false): void {
    showing.do_show(this, fields, animation, animate);
  }
  override do_hide(fields?: AuthorValue, animation?: AuthorValue, animate = false): void {
    showing.do_hide(this, fields, animation, animate);
  }
  override wait_for_visible_lite(callback: Callback, no_shortcut = false): void {
    const at_once = this.thumbnail_mode() && !no_shortcut;
    if (at_once || this.canvas) super.wait_for_visible_lite(callback, no_shortcut);
    else this.wait_for_first_draw(() => this.wait_for_visible_lite(callback, no_shortcut));
  }
  /** Waits until it takes up room in the document. */
  override wait_for_visible(callback: Callback): void {
    wait_for_visible(this, callback);
  }
  /** For computations, which run again once it takes up room in the document. */
  ensure_visible(): void {
    ensure_visible(this);
  }

  get_transition_styling(): string {
    return get_transition_styling(this);
  }
  get_transition_css(collector: TransitionCollector): void {
    get_transition_css(this, collector);
  }
  show_borders(): void {
    this.element.E.show_borders?.(this);
  }
  hide_borders(): void {
    this.element.E.hide_borders?.(this);
  }
  is_style_preview(): boolean {
    return this._is_style_preview;
  }
  set_is_style_preview(value: boolean): void {
    this._is_style_preview = value;
  }

  override destroy(): void {
    if (this.destroy_started()) return;
    stop_effect(this);
    canvas.detach(this);
    super.destroy();
    canvas.forget(this);
  }
}
