import type { AuthorValue } from '@/lang/contracts/values';
import { cache_methods, run_cache } from '@/u/shared/cached';
import { ElementProperties } from './ElementProperties';
import type { GenericElement } from './GenericElement';
import type { Root } from './Root';

type Dimension = 'width' | 'height';

/** What the layout engines and the native components ask of an element's place and size, in pixels. */
export abstract class ElementLayout extends ElementProperties {
  abstract override root(): Root | null;
  abstract parent(): GenericElement | null;

  private is_set(property: string): boolean {
    return !!this.get_static_property(property);
  }

  get_width(): number {
    return this.get_static_property('width');
  }
  get_height(): number {
    return this.get_static_property('height');
  }
  get_top(): number {
    return this.get_static_property('top') ?? 0;
  }
  get_left(): number {
    return this.get_static_property('left') ?? 0;
  }
  get_zindex(): number | null {
    return this.get_static_property('zindex');
  }
  get_min_width(): number {
    return Math.max(
      this.from_definition('get_min_width', 0),
      this.share_of_width('min_width') ?? 0,
    );
  }
  /** Nothing when there is no limit. */
  get_max_width(): number | undefined {
    const is_limited = this.is_set('fixed_width') || this.is_set('use_max_width');
    return is_limited ? this.share_of_width('max_width') : undefined;
  }
  /** The older layout keeps its limits in percent of the designed width. */
  private share_of_width(property: string): number | undefined {
    if (this.is_set('fixed_width')) return this.get_width();
    const percent: AuthorValue = this.get_static_property(property);
    return typeof percent === 'number' ? (this.get_width() * percent) / 100 : undefined;
  }

  fit_width(): boolean {
    return this.is_set('fit_width');
  }
  fit_height(): boolean {
    return this.is_set('fit_height');
  }
  can_fit_width(): boolean {
    return this.from_definition('can_fit_width', false);
  }
  can_fit_height(): boolean {
    return this.from_definition('can_fit_height', false);
  }
  is_fixed_dimension(dimension: Dimension): boolean {
    return this.is_set(`single_${dimension}`);
  }
  has_fixed_aspect_ratio(): boolean {
    return this.from_definition('can_fix_aspect_ratio', false) && this.is_set('use_aspect_ratio');
  }
  can_be_variable_width(): boolean {
    return this.from_definition('can_be_variable_width', !this.not_resizable());
  }
  force_fixed(): boolean {
    return this.from_definition('force_fixed', false);
  }
  not_resizable(): boolean {
    return this.from_definition('not_resizable', false);
  }
  not_max_adjustable(): boolean {
    return this.from_definition('not_max_adjustable', false);
  }
  only_fixed_or_fit_width(): boolean {
    return this.from_definition('only_fixed_or_fit_width', false);
  }
  only_fixed_or_fit_height(): boolean {
    return this.from_definition('only_fixed_or_fit_height', false);
  }
  only_fixed_or_fill_width(): boolean {
    return this.from_definition('only_fixed_or_fill_width', false);
  }
  only_fixed_or_fill_height(): boolean {
    return this.from_definition('only_fixed_or_fill_height', false);
  }
  no_width(): boolean {
    return this.from_definition('no_width', false);
  }
  no_height(): boolean {
    return this.from_definition('no_height', false);
  }
  no_border(): boolean {
    return this.from_definition('no_border', false);
  }
  no_margins(): boolean {
    return this.from_definition('no_margins', false);
  }

  uses_css_responsive(): boolean {
    return this.from_definition('uses_css_responsive', false);
  }
  is_responsive_v1(): boolean {
    return (this.root()?.get_responsive_version() ?? 0) > 0;
  }

  /** Where the older web layout puts the children, as the editor worked it out and stored it. */
  get_responsive_data(): AuthorValue {
    const by_type: AuthorValue = this.from_definition('get_responsive_data', null);
    return by_type ?? this.definition_or_self.json.child('responsive_data').raw() ?? null;
  }

  /** How the element lays out its children: a key of the layout table. */
  container_layout(): string | null {
    return this.standard_container_layout() ?? this.get_static_property('container_layout');
  }
  /** The layout that the type prescribes. */
  standard_container_layout(): string | null {
    return this.from_definition('standard_container_layout', null);
  }
  /** Whether it lies above the page or the view, beside what is laid out in it. */
  goes_on_document(): boolean {
    return this.from_definition('goes_on_document', false);
  }
  /** Whether the parent's container places the element, or it places itself. */
  added_to_container(): boolean {
    const in_flow = !!this.parent() && !this.goes_on_document();
    return this.from_definition('added_to_container', in_flow);
  }
  /** The element whose container holds this one. */
  get_containing_element(): GenericElement | null {
    return this.added_to_container() ? this.parent() : this.root();
  }
  manual_wrapper(): boolean {
    return this.from_definition('manual_wrapper', false);
  }
  should_add_extra_wrapper(): boolean {
    return this.from_definition('should_add_extra_wrapper', false);
  }
  should_add_extra_wrapper_native(): boolean {
    return this.from_definition('should_add_extra_wrapper_native', false);
  }

  /** Whether the editor's canvas draws the element by its type's own hooks, not by its component. */
  use_legacy_in_editor(): boolean {
    return this.from_definition('use_legacy_in_editor', false);
  }
  collapse_when_hidden(): boolean {
    return this.is_set('collapse_when_hidden');
  }
  no_size_when_hidden(): boolean {
    return this.from_definition('no_size_when_hidden', this.collapse_when_hidden());
  }
  ignores_child_sizes(): boolean {
    return this.from_definition('ignores_child_sizes', !this.fit_width() && !this.fit_height());
  }
  can_defer_drawing(): boolean {
    return this.from_definition('can_defer_drawing', false);
  }
  is_visible_on_page_load(): boolean {
    return this.from_definition('is_visible_on_page_load', true);
  }
  /** Whether the type has anything to do when an instance is made. */
  needs_register(): boolean {
    return this.from_definition('needs_register', !!this.E.register);
  }

  static {
    // Each instance asks for these.
    cache_methods(ElementLayout, run_cache, [
      'added_to_container',
      'container_layout',
      'is_visible_on_page_load',
      'needs_register',
      'should_add_extra_wrapper_native',
    ]);
  }
}
