import * as logger from '@/logger';
import { Root } from './Root';

/** An element that the whole app shares, drawn across views: its tab bar. */
export class GlobalElement extends Root {
  static override lang_constructor = 'GlobalElement';

  override is_mobile(): boolean {
    return false;
  }
  is_mobile_view(): boolean {
    logger.info('Used deprecated is_mobile_view function on GlobalElement');
    return false;
  }
  override is_editor(): boolean {
    return true;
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
