/*
 * Lets a page answer the messages with which workflows move through the app, using the place that
 * the page has in the navigation. Steps that lead to another view are taken by the page itself
 * only while it is open and its tab is shown. Otherwise the same message goes on to the view that
 * has the focus, or waits until one has it. Setting properties and going back concern this page
 * alone and are not handed on.
 */
import type { NativeStackNavigationProp } from '@react-navigation/native-stack';
import { is_sheet } from '@/core/core_elements/shared/sheets';
import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { or_throw } from '@/lib';
import { log, owner_error, warn } from '@/logger';
import { catch_up } from '@/u/shared/async/autorun';
import { view_must_exist } from './deleted_views';
import { is_in_open_tab, type NavigationActions } from './navigationActions';
import { is_open, with_focused_view } from './open_views';
import { parameters_in, type StackScreens, updateCustomProps } from './route_params';

/**
 * Called without an argument when the step is done, else with what went wrong.
 */
type Callback = (failure?: unknown) => void;

interface PushPageOptions {
  type?: string;
  /** Whether all that is open makes way for the view. */
  reset?: boolean;
  data?: Record<string, unknown>;
  cb?: Callback;
}

interface SetViewPropsPayload {
  data?: Record<string, unknown>;
  cb?: Callback;
}

/** Where a view stands in the navigation. */
export interface Place extends NavigationActions {
  navigation: NativeStackNavigationProp<StackScreens>;
}

/** Has the view do what workflows ask of it, for as long as there is an instance of it. */
export function answer_page_messages(page: ElementInstance, place: Place): void {
  const steps: Record<string, (...args: AuthorValue[]) => void> = {
    push_page(viewId: string, { type, reset, data, cb }: PushPageOptions = {}) {
      // A reset checks by itself whether the view exists, and type has no say in it.
      if (reset) {
        settle(place.resetView(viewId, data), 'Error reseting view', cb);
        return;
      }
      try {
        view_must_exist(viewId);
      } catch (failure) {
        if (cb) cb(failure);
        else log(failure);
        return;
      }
      // Any type but 'modal', also none at all, gives a plain screen.
      const screen = type === 'modal' ? 'ModalNavigation' : 'StackNavigation';
      place.navigation.push(screen, { ...parameters_in(data), viewId });
      // Unlike the steps that go through settle, this doesn't wait until the new view has the
      // focus.
      cb?.();
    },
    navigate_to_tab(viewId: string, { cb }: { cb?: Callback } = {}) {
      settle(place.navigateToTab(viewId), 'Error navigating to new tab', cb);
    },
    show_update_app_view: (can_update_via_refresh) =>
      show_update_app_view(page, place, can_update_via_refresh),
  };
  for (const [name, step] of Object.entries(steps)) {
    // The arguments are handed on unchanged, cb among them, so whoever asked is answered by the
    // view that acts.
    page.on_message(name, (...args) => {
      if (is_open(page) && is_in_open_tab(place.navigation)) step(...args);
      else with_focused_view((view) => view.message(name, ...args));
    });
  }

  page.on_message('set_view_props', ({ data, cb }: SetViewPropsPayload) => {
    updateCustomProps(page, parameters_in(data));
    cb?.();
  });
  page.on_message('go_back', () => {
    // Whoever has left the view is back already.
    if (!is_open(page)) return;
    catch_up();
    place.navigation.goBack();
  });
}

function settle(step: Promise<void>, warning: string, cb?: Callback): void {
  // Both handlers go to one call of then: an error thrown by cb after a success would otherwise
  // count as a failure of the step, and cb would be called twice.
  step.then(
    () => cb?.(),
    (err) => {
      warn(warning, { err });
      cb?.(err);
    },
  );
}

function show_update_app_view(page: ElementInstance, { navigation }: Place, value: unknown): void {
  const { update_app } = or_throw().app().get_public_setting('built_in_mobile_views') ?? {};
  if (!or_throw().app().page(update_app)?.exists()) {
    const display = 'The app needs an update, and has no view that says so';
    owner_error(display, { display });
    return;
  }
  // The page is the update view already, and a push would lay it over itself.
  if (page.element_id() === update_app) return;
  for (const child of page.children) {
    if (!is_sheet(child.element)) continue;
    child._is_visible_me = false;
    child._update_visible();
    child.message('hide_sheet');
  }
  navigation.push('StackNavigation', {
    viewId: update_app,
    canUpdateViaRefresh: value,
    canGoBack: false,
  });
}
