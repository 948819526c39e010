import { EventEmitter } from 'eventemitter3';
import equal from 'fast-deep-equal';
import { NO_USER } from '@/constants/db';
import { MINUTE_MS } from '@/constants/time';
import { ERROR_SOURCES } from '@/constants/workflow';
import { handle_uncaught_error } from '@/core/core_events';
import { wipe_no_user } from '@/db/db';
import { or_throw } from '@/lib';
import { error, human_friendly } from '@/logger';
import { alert } from '@/platform/alert';
import { type Autorun, Watcher } from '@/u/shared/async/autorun';
import { MakeKey } from '@/u/shared/async/k_async';
import { on_native_app } from '@/u/shared/run_environment';

type LoggedInWatcher = (logged_in: boolean) => void;

interface UserState {
  logged_in: boolean;
  id: string;
  /** The thing that a web page is about. */
  page_param: string | undefined;
}

const HEARTBEAT_MS = 5 * MINUTE_MS;

/** Keeps the user's session alive, and tells who has to know when the user changes. */
export class UserService extends EventEmitter<'cookie_opt_in'> {
  readonly ready_key = MakeKey(null, 'user_service');
  has_changed_flag = false;
  heartbeat_interval?: ReturnType<typeof setInterval>;
  readonly logged_in_watchers = new Set<LoggedInWatcher>();
  user_watcher?: Autorun<UserState>;
  private last_beat?: AbortController;

  /** `later` runs what nobody waits for. */
  initialize(later = (run: () => void) => run()): void {
    if (this.heartbeat_interval === undefined) {
      this.heartbeat_interval = setInterval(() => this.beat(), HEARTBEAT_MS);
      later(() => this.beat());
    }
    this.user_watcher = Watcher({ fn: user_state, compare: equal });
    this.user_watcher.on_value((state) => this.user_changed(state));
  }

  on_logged_in_status(watcher: LoggedInWatcher): void {
    this.logged_in_watchers.add(watcher);
  }

  off_logged_in_status(watcher: LoggedInWatcher): void {
    this.logged_in_watchers.delete(watcher);
  }

  get_logged_in_status(): { loggedIn: boolean } | undefined {
    const current = this.user_watcher?.get_current_status();
    return current?.status === 'ready' ? { loggedIn: current.value.logged_in } : undefined;
  }

  /** Runs the function as soon as the visitor has a user id of their own. */
  on_cookie_opt_in(fn: () => void): void {
    if (this.is_cookie_opt_in()) fn();
    else this.once('cookie_opt_in', fn);
  }

  is_cookie_opt_in(): boolean {
    return or_throw().current_user()._id() !== NO_USER;
  }

  has_changed(): boolean {
    return or_throw().current_user().is_logged_in() && this.has_changed_flag;
  }

  ready(): void {
    error('Deprecated call to userservice.ready');
    this.ready_key.turn();
  }

  /** Web pages only: confirms the e-mail address of a user who followed the link in a mail. */
  on_page_load_for_confirmation_email(): void {
    if (document.readyState !== 'loading') confirm_email();
    else document.addEventListener('DOMContentLoaded', confirm_email, { once: true });
  }

  /**
   * The transport tries again until the server answers, which may never happen. So each heartbeat
   * takes the place of the last: a second would only add to the crowd after an outage.
   */
  beat(): void {
    this.last_beat?.abort();
    this.last_beat = new AbortController();
    const { signal } = this.last_beat;
    or_throw().location.post('server://user/hi', undefined, null, { abort_signal: signal });
  }

  private user_changed({ logged_in }: UserState): void {
    if (this.is_cookie_opt_in()) {
      wipe_no_user();
      this.emit('cookie_opt_in');
    }
    const { location, workflow } = or_throw();
    const { on_login } = location.get_query();
    // Only a web page has an address to leave for another.
    if (logged_in && on_login && !on_native_app()) {
      this.has_changed_flag = true;
      workflow.about_to_change_page = true;
      window.location.replace(`${location.get_server_base()}api/1.1/util/rr/${on_login}`);
    }
    for (const watcher of this.logged_in_watchers) watcher(logged_in);
  }
}

function user_state(): UserState {
  const { current_user, pageparam } = or_throw();
  const user = current_user();
  return {
    logged_in: user.is_logged_in(),
    id: user._id(),
    page_param: pageparam.get()?._id(),
  };
}

function confirm_email(): void {
  const { location, current_user } = or_throw();
  const address = new URL(location.base_url);
  const confirmation_email_id = address.searchParams.get('confirmation_email');
  if (!confirmation_email_id) return;
  location.post('server://user/confirm_email', { confirmation_email_id }, (original_error) => {
    if (original_error) {
      const cb = (unhandled?: unknown) => unhandled && alert(human_friendly(unhandled));
      handle_uncaught_error({ original_error, caught_from: ERROR_SOURCES.GENERAL_WORKFLOW, cb });
      return;
    }
    current_user().flush();
    address.searchParams.delete('confirmation_email');
    address.hash = '';
    location.set_url_without_refresh({ url: address.href });
  });
}

/** A tool for the console of a web page. */
globalThis.authenticate_as = (user_id) => {
  const { location } = or_throw();
  location.post(`server://user/auth_as/${user_id}`, {}, (failure) => {
    if (failure) {
      console.log('Authentication failed');
      return;
    }
    console.log('Authentication succeeded.  Refreshing...');
    setTimeout(() => location.reload_page(), 1000);
  });
};
