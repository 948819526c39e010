import * as logger from '@/logger';
import { Root } from './Root';

/** An element that the whole app shares, drawn across views: its tab bar. */
export class GlobalElement extends Root {
  is_custom_definition(): boolean {
    return false;
  }
  is_page(): boolean {
    return false;
  }
  override is_mobile(): boolean {
    return false;
  }
  is_mobile_view(): boolean {
    logger.info('Used deprecated is_mobile_view function on GlobalElement');
    return false;
  }
  is_editor(): boolean {
    return true;
  }
  is_plugin_editor(): boolean {
    return false;
  }
  required_js_files(): string[] {
    return [];
  }
  required_css_files(): string[] {
    return [];
  }
  override get_responsive_version(): number {
    return 1;
  }
}
