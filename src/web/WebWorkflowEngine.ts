import { watchChanges } from '@/client/watchChanges';
import { drop_old_runs } from '@/client/workflow/kept_runs';
import { WorkflowEngine } from '@/client/workflow/WorkflowEngine';
import { tell_all_typed } from '@/core/core_elements/components/event_handlers';
import { force_done, show_progress_line } from '@/core/status_bar';
import type { WorkflowRunContext } from '@/lang/contracts/workflow_run';
import { or_throw } from '@/lib';
import { add_query } from '@/shared/url_parts';
import { is_on_mobile_or_tablet } from '@/u/client/device';
import { type Key, MakeKeyList, WaitFor } from '@/u/shared/async/k_async';
import type { WebElementInstance } from './instance/WebElementInstance';
import './bad_revision.css';

const text = (key: string): string => or_throw().get_text('CORE', key) ?? '';

function draw_rest_of_page(): void {
  const page = or_throw().element.get_page() as WebElementInstance | undefined;
  page?.pieces?.draw_rest();
}

/** Runs the workflows of web pages, which end when they are left. */
export class WebWorkflowEngine extends WorkflowEngine {
  private banner: HTMLElement | undefined = undefined;
  private readonly files_for_things = MakeKeyList();

  /** Begins to watch over what would be lost, and over newer versions of the app. */
  watch_page(): void {
    addEventListener('beforeunload', (event) => {
      for (const tell of tell_all_typed) tell();
      if (this.about_to_change_page || !this.holds_unsaved_work()) return;
      event.preventDefault();
      event.returnValue = text('STILL_CHANGING');
    });
    watchChanges(null, (announced) => {
      if (announced === 'last change') this.tell_of_new_version();
      else this.show_bad_revision();
    });
  }

  /** Whatever runs finds a page whole. */
  override run_workflows(...started: Parameters<WorkflowEngine['run_workflows']>) {
    draw_rest_of_page();
    return super.run_workflows(...started);
  }
  override resume(...resumed: Parameters<WorkflowEngine['resume']>) {
    draw_rest_of_page();
    return super.resume(...resumed);
  }

  override initialize(): void {
    drop_old_runs();
    super.initialize();
  }

  /** A file that goes into a field of a thing has to arrive before its page is left. */
  hold_page(file_has_arrived: Key): void {
    this.files_for_things.add_key(file_has_arrived);
  }
  override wait_for_safe(context: WorkflowRunContext, callback: () => void): void {
    if (this.files_for_things.is_turned()) {
      super.wait_for_safe(context, callback);
      return;
    }
    const end_wait = show_progress_line(this.files_for_things);
    WaitFor(this.files_for_things, () => {
      end_wait();
      this.wait_for_safe(context, callback);
    });
  }

  /** A page keeps nothing of what the server has yet to save. */
  private holds_unsaved_work(): boolean {
    return (
      !this.files_for_things.is_turned() ||
      !this.all_changes_saved.is_turned() ||
      (this.warn_on_page_change && !this.can_change_page())
    );
  }
  /** What waits for the connection has not been sent, whatever was tried. */
  override can_change_page(): boolean {
    const waits = !or_throw().location.is_online() && !this.all_changes_saved.is_turned();
    return !waits && super.can_change_page();
  }
  /** Whether a page may be left for another in the same document. Its user may be asked. */
  override prompt_to_leave_page(): boolean {
    if (!this.warn_on_page_change || this.about_to_change_page || this.can_change_page())
      return true;
    return window.confirm(text('NAVIGATION_CONFIRMATION'));
  }
  override cancel_all_workflows(): void {
    super.cancel_all_workflows();
    this.about_to_change_page = false;
    this.warn_on_page_change = false;
    force_done();
  }
  override follow_redirect(context: WorkflowRunContext, next_url: string): void {
    const { location } = or_throw();
    const { on_login } = location.get_query();
    this.wait_for_safe(context, () => {
      window.location.href = on_login ? add_query(next_url, { on_login }) : next_url;
    });
  }

  override show_bad_revision(): void {
    this.bad_revision = true;
    this.tell_of_new_version();
  }
  /** Until its reader loads the new version, the server does its share by the one that he has. */
  tell_of_new_version(): void {
    if (this.banner?.isConnected) return;
    const is_on_phone = is_on_mobile_or_tablet();
    this.banner = document.createElement('button');
    this.banner.className = is_on_phone ? 'bad-revision on-phone' : 'bad-revision';
    this.banner.textContent = text(is_on_phone ? 'BAD_REVISION_PHONE' : 'BAD_REVISION');
    this.banner.addEventListener('click', () => or_throw().location.reload_page());
    // Beside the body, which ends with its page.
    document.documentElement.append(this.banner);
  }
}
