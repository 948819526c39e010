import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Page } from '@/lang/elements/Page';
import { stored_property } from '@/lang/elements/stored_places';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import type { Instance } from '@/lang/evaluation/instance';
import { eval_property } from '@/lang/evaluation/node_eval';
import { visible_entries } from '@/lang/json/json_keys';
import { shrink } from '@/lang/json/shrinks';
import { or_throw } from '@/lib';
import { format_query } from '@/shared/url_parts';
import { own } from '@/u/shared/k_object';
import { is_debug_mode } from '@/u/shared/run_environment';
import { encode_uri_component } from '@/u/shared/uri';
import { get_data_to_send } from './slugs';

/** What these say in the address of a page is the runtime's own business. */
export const forbidden_url_keys = ['id', 'debug_mode', 'resume', 'record_debugging_session'];

/** Schemes of addresses that name no host. */
export const href_attributes = ['mailto', 'tel', 'sms', 'skype'];

/** The page that the instance names, by id or by name. */
function find_page(instance: Instance): Page | null {
  const app = or_throw().app();
  const page = evaluate_property(instance, 'page');
  const found = [app.page(page), app.get_page_by_name(page)].find((known) => known?.exists());
  return found ?? null;
}

export const getPageName = (instance: Instance): string | undefined =>
  find_page(instance)?.name() ?? undefined;

/** The whole address of the page that the instance names, with the thing that it is to show. */
export function getLinkedPage(
  instance: Instance,
  keep_current_query = false,
  canonicalizeLiveVersion = true,
): string {
  const { location } = or_throw();
  const page = find_page(instance);
  const thing = page && evaluate_property(instance, 'data_to_send');
  const path = [page?.name(), thing && segment_of(thing, page)].filter(Boolean).join('/');
  const query = format_query({
    ...(keep_current_query && location.get_query()),
    ...(is_debug_mode() && { debug_mode: true }),
    ...own_query(instance),
  });
  return [
    location.get_server_base({ canonicalizeLiveVersion }),
    path === 'index' ? '' : path,
    query && `?${query}`,
  ].join('');
}

/** A plain text is whatever an author or a user wrote: it must not change the path or the query. */
export function segment_of(value: AuthorValue, page: Page): string {
  const segment = get_data_to_send(value, page.get_static_property('readable_field'));
  return segment === value ? encode_uri_component(String(value)) : segment;
}

function own_query(instance: Instance): Record<string, AuthorValue> {
  if (!evaluate_property(instance, 'add_parameters')) return {};
  const context = instance.prop_eval_context();
  return query_of(eval_property(instance.element, 'url_parameters', context));
}

/** What an author adds to the address of a page, as that page can read it. */
export function query_of(parameters: AuthorValue): Record<string, AuthorValue> {
  const entries: AuthorValue[] = Object.values(parameters ?? {});
  return Object.fromEntries(
    entries
      .filter((entry) => entry?.key && !forbidden_url_keys.includes(entry.key))
      .map(({ key, value }) => [key, as_parameter(value)]),
  );
}

function as_parameter(value: AuthorValue): AuthorValue {
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? null : value.toISOString();
  return typeof value?._id === 'function' ? value._id() : value;
}

/**
 * Where the instance leads: to a page of the app, or outside. A copy of the live version is addressed as
 * the live version itself, unless the caller wants to stay in it.
 */
export function getLink(
  instance: Instance,
  canonicalizeLiveVersion = true,
): string | null | undefined {
  if (evaluate_property(instance, 'linktype') === 'pagelink') {
    const keeps_query = !!instance.get_static_property('keep_current_page_params');
    return getLinkedPage(instance, keeps_query, canonicalizeLiveVersion);
  }
  const url: string | null | undefined = evaluate_property(instance, 'url')?.trim?.();
  if (!url) return url;
  if (is_code(url)) return '';
  const has_place = url.includes('//') || url.startsWith('#');
  return has_place || href_attributes.includes(url.split(':', 1)[0] ?? '') ? url : `//${url}`;
}

/**
 * Whether an address would run as code instead of leading somewhere. Browsers pass over blanks and
 * control characters in front of it, and over line breaks and tabs anywhere.
 */
export function is_code(url: string): boolean {
  const read = url.replace(/^[\0- ]+|[\t\n\r]/g, '');
  return /^(?:javascript|vbscript|data):/i.test(read);
}

/** For the editor: names the parameters that pages never get. */
export function check_parameters(element: GenericElement, report: (message: string) => void): void {
  if (!element.get_static_property('add_parameters')) return;
  const stored: Record<string, AuthorValue> = stored_property(element, 'url_parameters') ?? {};
  for (const [, entry] of visible_entries(stored)) {
    const key: AuthorValue = own(entry, shrink('key'));
    if (forbidden_url_keys.includes(key)) {
      report(`${element.display()}: The parameter ${key} cannot be used.`);
    }
  }
}
