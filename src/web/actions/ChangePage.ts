/*
 * Resolves the target page, turns its data into a path segment and then takes one of three ways: a
 * new tab, another page, or a new address on the page already shown. Before that, a query with
 * on_login holds everything until it is known whether the user has changed. Leaving the page waits
 * until wait_for_safe lets it, and carries a resume key, if there is one, in the query so that the
 * run can go on; the other ways call back directly.
 */
import {
  internal_navigation_enabled,
  navigate_to_page,
  update_url,
} from '@/client/internal_navigation';
import { get_page } from '@/core/core_actions/utilities/generic_actions_utilities';
import { forbidden_url_keys, query_of, segment_of } from '@/core/core_elements/shared/links';
import type { ActionDefinition } from '@/lang/contracts/action';
import type { AuthorValue } from '@/lang/contracts/values';
import type { Page } from '@/lang/elements/Page';
import { speaks_otherwise } from '@/languages';
import { or_throw } from '@/lib';
import { log } from '@/logger';
import { alert } from '@/platform/alert';
import { run_once } from '@/u/shared/async/autorun';
import { is_debug_mode, on_wrapped_web_app } from '@/u/shared/run_environment';
import { was_touched } from '../clicks';
import { open_tab } from './open_tab';

/** Seconds. */
const TIME_FOR_LOGIN = 15;
const TIME_FOR_DATA = 30;

/** Opens a page of the app. The rest of the workflow goes on there, also that of those that triggered it. */
export const ChangePage: Partial<ActionDefinition> = {
  // The page change is already done when the run is taken up again, so resuming has only to pass
  // on.
  resume: (_action, _context, callback) => callback(),
  run(action, properties, context, callback) {
    const { location, user, workflow, pageparam } = or_throw();
    const go = () => {
      const page = find_page(properties);
      if (!page) {
        console.log('not changing page because page not found');
        callback();
        return;
      }
      if (on_wrapped_web_app()) {
        alert("Native apps should be built in a single page, you can't use a change action here");
        callback('aborted');
        return;
      }
      // Data that can't be got doesn't stop the change: the error is logged and the page opens
      // without a segment.
      run_once(TIME_FOR_DATA, () => text_of_data(page, properties)).callback((error, text) => {
        if (error) log(error);
        open(page, error ? '' : String(text ?? ''));
      });
    };

    const open = (page: Page, text: string) => {
      const { data_to_send, add_parameters, url_parameters, keep_current_page_params } = properties;
      const name = page.name() ?? '';
      const { pg_thing, data_fr_link: query } = build_page_url_for_action(
        data_to_send,
        add_parameters,
        url_parameters,
        keep_current_page_params,
        name,
        page,
        text,
      );
      // An empty part leaves no slash: shop and 42 give shop/42, shop alone gives shop.
      const path = [name, pg_thing].filter(Boolean).join('/');
      const loads_anew = speaks_otherwise(query);
      if (properties.open_in_new_tab) {
        open_tab(location.get_page_url(path, query));
        callback();
      } else if (loads_anew || name !== location.get_underlying_page()) {
        workflow.wait_for_safe(context, () => {
          // Without a key nothing could take the run up again, so it is ended here; the navigation
          // below goes on in either case.
          const resume = workflow.make_resume_key(context, action);
          // In the same document the run would wait for ever.
          if (!resume || internal_navigation_enabled()) callback('aborted');
          const whole_query = resume ? { ...query, resume } : query;
          // A page that leads on by itself would do so again, whenever somebody came back to it.
          if (!was_touched()) window.location.replace(location.get_page_url(path, whole_query));
          else if (loads_anew) location.change_page(path, whole_query);
          else navigate_to_page(path, whole_query);
        });
      } else {
        const url = location.get_page_url(path, query);
        const push_state = !properties.replace_history;
        // The same address adds no history entry, yet the page's data is invalidated below all the
        // same.
        if (url !== location.my_location()) {
          if (push_state && internal_navigation_enabled()) update_url(path, query);
          else location.set_url_without_refresh({ url, push_state });
        }
        pageparam.invalidate();
        callback();
      }
    };

    if (!('on_login' in location.get_query())) {
      go();
      return;
    }
    // Whoever has just logged in is led on by the workflows for that.
    run_once(TIME_FOR_LOGIN, () => user.has_changed()).callback((_error, has_changed) => {
      // The error is not looked at: without a truthy answer the change goes ahead.
      if (has_changed) callback('aborted');
      else go();
    });
  },
};

type Properties = Record<string, AuthorValue>;

function find_page({ element_id, dynamic_page_name }: Properties): Page | undefined {
  const { app, location } = or_throw();
  const by_name = (name: string) => app().get_page_by_name(name);
  const page =
    element_id === 'Current page'
      ? by_name(location.get_underlying_page())
      : element_id === 'Dynamic page'
        ? by_name(dynamic_page_name)
        : get_page(element_id);
  // Being found is not enough: a page whose exists() is falsy is treated as missing.
  return page?.exists() ? (page as Page) : undefined;
}

function text_of_data(page: Page, { element_id, data_to_send }: Properties): AuthorValue {
  if (element_id === 'Dynamic page') return '';
  // The current page keeps the thing it has; data_to_send counts only for a page that is chosen
  // directly.
  const data = element_id === 'Current page' ? or_throw().pageparam.get() : data_to_send;
  return data && segment_of(data, page);
}

/** What stands behind the page's name in its address: `pg_thing` in the path, the other in the query. */
export function build_page_url_for_action(
  _data_to_send: AuthorValue,
  add_parameters: AuthorValue,
  url_parameters: AuthorValue,
  keep_current_page_params: AuthorValue,
  _page_name: string,
  _page: Page,
  data_text?: string | null,
): { pg_thing: string; data_fr_link: Record<string, AuthorValue> } {
  // Later spreads win: a kept query of a=1 and b=2 with an own parameter b=3 gives a=1 and b=3.
  const query = {
    ...(keep_current_page_params && or_throw().location.get_query()),
    ...(add_parameters && query_of(url_parameters)),
  };
  // Filtering comes after the merge, so forbidden and empty keys are dropped from both sources.
  const allowed = Object.entries(query).filter(([key]) => key && !forbidden_url_keys.includes(key));
  return {
    pg_thing: data_text ?? '',
    data_fr_link: { ...(is_debug_mode() && { debug_mode: true }), ...Object.fromEntries(allowed) },
  };
}
