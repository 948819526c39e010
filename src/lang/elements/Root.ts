import type { AuthorValue, JSONNode } from '@/lang/contracts/values';
import type { GenericEvent } from '@/lang/workflow/WorkflowObject';
import { or_throw } from '@/lib';
import { cache_methods, run_cache } from '@/u/shared/cached';
import { get_or_make } from '@/u/shared/get_or_make';
import { on_server } from '@/u/shared/run_environment';
import { GenericElement } from './GenericElement';

/** Where an element tree begins. */
export abstract class Root extends GenericElement {
  static override lang_constructor = 'Root';

  constructor(json: JSONNode, options?: { _type?: string }) {
    super(json, false, options);
  }

  // What kind of root it is.

  abstract is_mobile(): boolean;
  is_page(): boolean {
    return false;
  }
  is_custom_definition(): boolean {
    return false;
  }
  is_api(): boolean {
    return false;
  }
  /** Whether this is a page of the platform's own editor. */
  is_editor(): boolean {
    return false;
  }
  /** Whether this is the page of the platform's own editor of plugins. */
  is_plugin_editor(): boolean {
    return false;
  }

  /** 0 for the older layout. The server's pages are drawn without the newer one unless asked. */
  get_responsive_version(force = false): number {
    if (on_server() && !force && !(or_throw() as AuthorValue).force_responsive_version) return 0;
    const setting = () => this.app().get_public_setting('base_responsive_version');
    return this.get_static_property('responsive_version') ?? setting() ?? 0;
  }
  use_responsive_algorithm(): boolean {
    return (
      !!this.app().get_public_setting('no_legacy_responsive') ||
      this.get_responsive_version() > 0 ||
      !!this.get_static_property('new_responsive')
    );
  }
  default_width(): number {
    return this.get_static_property('default_width');
  }
  root_min_width(): number {
    return this.get_static_property('min_width_px') ?? 0;
  }
  root_min_height(): number {
    return this.get_static_property('min_height_px') ?? 0;
  }
  /** Nothing where the size has no limit. */
  root_max_width(): number | undefined {
    return this.get_static_property('max_width_px') ?? undefined;
  }
  root_max_height(): number | undefined {
    return this.get_static_property('max_height_px') ?? undefined;
  }
  /** As CSS has them, in pixels. */
  root_limits() {
    return {
      'min-width': this.root_min_width(),
      'max-width': this.root_max_width() ?? '',
      'min-height': this.root_min_height(),
      'max-height': this.root_max_height() ?? '',
    };
  }
  run_indexers(name: string): void {
    (this.json as AuthorValue).run_indexers(name);
  }
  override parent(): null {
    return null;
  }
  override root(): Root {
    return this;
  }
  override is_root(): boolean {
    return true;
  }
  name(): string | null {
    return this.json.text('name');
  }

  /** The workflows by the element on whose events they run: each element asks for its own. */
  events_by_element(): ReadonlyMap<string | null, GenericEvent[]> {
    const found = new Map<string | null, GenericEvent[]>();
    for (const event of this.events()) {
      get_or_make(found, event.element_id(), () => []).push(event);
    }
    return found;
  }

  static {
    cache_methods(Root, run_cache, ['events_by_element']);
  }
}
