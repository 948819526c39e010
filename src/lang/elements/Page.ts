/*
 * Answers what sets a page apart from other roots: its kind, its time zone, and the files and head
 * markup that it needs on the web. The kind comes from flags stored directly on the page's node,
 * the time zone from its static properties. Files are asked of the type's definition, which has to
 * answer. Plugin headers have two sources: a derived result looked up by the page's place, or
 * blocks built here from the definitions of the element types in use.
 */
import type { JSONNode } from '@/lang/contracts/values';
import { get_plugin_and_type } from '@/lang/plugin_names';
import { has_adv_timezone_overridden } from '@/lang/timezone_features';
import { or_throw } from '@/lib';
import * as logger from '@/logger';
import { UnexpectedError } from '@/u/shared/errors';
import { load_element_definition } from './definition';
import { Root } from './Root';

/** A page or a mobile view. */
export class Page extends Root {
  static override lang_constructor = 'Page';

  constructor(json: JSONNode) {
    // The given type wins over a stored one, so `E` is looked up under 'Page' whatever the node
    // says.
    super(json, { _type: 'Page' });
  }

  override is_page(): boolean {
    return true;
  }
  override is_mobile(): boolean {
    return this.flag('is_mobile_view');
  }
  is_mobile_view(): boolean {
    logger.info('Used deprecated is_mobile_view function on Page');
    return this.is_mobile();
  }
  override is_editor(): boolean {
    return this.flag('is_editor');
  }
  override is_plugin_editor(): boolean {
    return this.flag('is_plugin_editor');
  }
  private flag(name: string): boolean {
    return !!this.json.child(name).get();
  }

  /** The fixed time zone that the author chose, else the device's. */
  get_page_timezone(): string {
    const suffix = has_adv_timezone_overridden() ? '_overridden' : '';
    return this.get_static_property(`tz_type${suffix}`) === 'static'
      ? this.get_static_property(`tz_static${suffix}`)
      : or_throw().current_timezone();
  }

  // For web pages.

  required_js_files(): string[] {
    return this.required_files('required_js_files');
  }
  required_css_files(): string[] {
    return this.required_files('required_css_files');
  }
  private required_files(member: 'required_js_files' | 'required_css_files'): string[] {
    const files = this.E[member]?.(this);
    // An empty list is a valid answer; a definition without the method, or one that returns
    // nothing, throws.
    if (files) return files;
    throw new UnexpectedError(`Page plugin must always define ${member}`);
  }
  /** As the server derived them. */
  get_plugin_element_headers(): string[] {
    const [collection] = this.json._path().split('.');
    return or_throw().derived('PagePluginHeaders', `${collection}.${this.json._name()}`).content();
  }
  /** What the plugin elements on the page want in its head, each block once. */
  load_plugin_element_headers(): string[] {
    const blocks = new Map<string, string>();
    for (const type of this.get_element_types()) {
      const is_in_development = !!get_plugin_and_type(type)[0]?.includes('_current');
      const definition = load_element_definition(type, is_in_development);
      const header = definition?.element_html_header?.();
      // Keyed by the markup itself: two types with the same header give one block, labelled with
      // the type met first.
      if (header && !blocks.has(header)) blocks.set(header, `<!-- ${type} -->\n${header}\n`);
    }
    return [...blocks.values()];
  }
}
