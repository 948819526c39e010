import {
  add_popstate_handler,
  push_initial_browser_state,
  unload_page,
} from '@/client/internal_navigation';
import { follow_loads } from '@/client/scroll_positions';
import { SECOND_MS } from '@/constants/time';
import { create_slug_watcher } from '@/core/core_ktypes/utilities/slug_utilities';
import { when_user_changes } from '@/db/current_uid';
import { appquery } from '@/lang/appquery';
import type { Page } from '@/lang/elements/Page';
import { page_current_scroll_position, page_width } from '@/lang/evaluation/page_state';
import { type LibObject, or_throw } from '@/lib';
import { type AppData, setWindowValues } from '@/mobile/app_data';
import { PageParamService } from '@/services/client/page_param_service';
import { install_app, session_key, start_services } from '@/services/client/start_app';
import { missing_page } from './missing_page';
import { often_used, parts_of, type UsedPart } from './page_parts';
import { has_parts, load_ahead, load_parts } from './parts';
import { speak } from './visitors_language';
import { WebElementService } from './WebElementService';
import { WebWorkflowEngine } from './WebWorkflowEngine';
import { load_waits_early } from './waits';

/** Before a page loads what only the next one may need. */
const PAUSE_MS = 3 * SECOND_MS;

/** Has the browser run the app. `more` is what the editor adds to its services. */
export function load_app(data: AppData, more: Partial<LibObject> = {}): WebElementService {
  const { appjson, translation_data } = data;
  setWindowValues(data);
  const element = new WebElementService();
  const pageparam = new PageParamService();
  const workflow = new WebWorkflowEngine();
  install_app(appjson, window.location.href, { element, pageparam, workflow, ...more });
  start_services(appjson);
  if (translation_data) speak(translation_data);
  follow_window();
  return element;
}

/** Runs the app, and shows the page that the address names. */
export async function load_page(data: AppData): Promise<void> {
  const element = load_app(data);
  create_slug_watcher();
  load_waits_early();
  follow_session(session_key(data.appjson));
  (or_throw().workflow as WebWorkflowEngine).watch_page();
  or_throw().user.on_page_load_for_confirmation_email();

  const name = or_throw().location.get_underlying_page();
  const page = appquery.get_page_by_name(name) ?? appquery.get_page_by_name('404');
  if (!page?.exists()) throw missing_page(name);
  await load_parts(needs_of(page));
  globalThis.switch_page = (name, on_switched) => switch_page(element, name, on_switched);
  push_initial_browser_state();
  follow_loads();
  add_popstate_handler();
  element.display(page);
  setTimeout(() => load_ahead(often_used), PAUSE_MS);
}

function needs_of(page: Page): UsedPart[] {
  const { json } = appquery.app();
  return parts_of({
    page: page.json._raw(),
    reusable_elements: json.child('element_definitions')._raw(),
    plugins: globalThis.plugins,
    settings: json.child('settings')._raw(),
  });
}

/**
 * False for a page that the app doesn't know, since the server may, and for one that needs more than this
 * document has: a new one asks for all at once.
 */
function switch_page(element: WebElementService, name: string, on_switched: () => void): boolean {
  const page = appquery.get_page_by_name(name);
  if (!page?.exists() || !has_parts(needs_of(page))) return false;
  unload_page();
  element._page = undefined;
  globalThis.kestro_page_name = undefined;
  on_switched();
  element.display(page);
  or_throw().workflow.initialize();
  return true;
}

/** Who signs in or out in one tab does so in all: none goes on showing what was somebody else's. */
function follow_session(key: string): void {
  addEventListener('storage', (change) => {
    if (change.key?.endsWith(key)) or_throw().user.beat();
  });
  // A visitor who signs up stays the same user, but his last session ends: what another tab asked for just then
  // was answered as for nobody.
  const others = new BroadcastChannel(key);
  when_user_changes((uid, before) => {
    if (uid === before) others.postMessage(uid);
  });
  others.onmessage = () => or_throw().db_instance().see_anew();
}

/** What expressions know of the window. */
function follow_window(): void {
  const read_width = () => page_width(window.innerWidth);
  const read_position = () => void page_current_scroll_position(window.scrollY);
  read_width();
  addEventListener('resize', read_width);
  addEventListener('scroll', read_position, { passive: true });
}
