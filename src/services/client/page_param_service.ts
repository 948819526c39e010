import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { Dependency } from '@/u/shared/async/dependency';
import { on_wrapped_web_app } from '@/u/shared/run_environment';
import { get_page_thing } from './page_thing';

/** Tells which thing the current web page is about. */
export class PageParamService {
  /** Readers of the page's address register with it, to run again after a page change. */
  readonly _dependency = Dependency();
  exists = false;

  get(): AuthorValue {
    const { location, element } = or_throw();
    const thing = get_page_thing(location);
    this.exists = thing !== null;
    this._dependency.register();
    if (this.exists) return thing;
    if (element.get_page()?.element.get_static_property('page_item_type')) {
      console.log('warning: no id specified.  this page expects an id');
    }
    return null;
  }

  /** Called after the page's address has changed. */
  invalidate(): void {
    const { location, element } = or_throw();
    if (!on_wrapped_web_app()) location.base_url = window.location.href;
    element.get_page()?.message('announce_page_event', 'PageLoaded');
    this._dependency.invalidate();
  }
}
