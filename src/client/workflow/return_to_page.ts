import type { Action } from '@/lang/workflow/Action';
import { get_oauth_authenticator } from '@/services';
import { is_record, json_parse } from '@/u/shared/k_object';
import type { Brought } from './resuming';

type Query = Record<string, unknown>;

/** What the address of a page says of a workflow that goes on there. */
interface Return {
  resume_key: string;
  brought?: Brought;
  /** What else the address has told. */
  query: Query;
}

/** Nothing for an address by which no workflow comes back. */
export function read_return(query: Query): Return | undefined {
  return back_with_code(query) ?? back_with_token(query) ?? back_from_page(query);
}

const back_from_page = ({ resume, ...query }: Query): Return | undefined =>
  resume ? { resume_key: String(resume), query } : undefined;

/** A provider gives back the state with which it was asked, and a code for the app's server. */
function back_with_code({ code, error, state }: Query): Return | undefined {
  const asked = typeof state === 'string' && json_parse(state, true);
  if (!is_record(asked) || !(code || error)) return undefined;
  const { resume, oauth_provider, used_redirect_url, ...query } = asked as Query;
  if (!resume || !oauth_provider) return undefined;
  const brought = (action: Action) =>
    code ? login_of(action, { code, used_redirect_url }) : { aborted: true };
  return { resume_key: String(resume), brought, query };
}

/** The older way: the server has told the provider where the login goes on. */
function back_with_token(given: Query): Return | undefined {
  const { resume, oauth_token, oauth_verifier, denied, ...query } = given;
  if (!resume || !(oauth_token || denied)) return undefined;
  const brought = (action: Action) =>
    denied ? { aborted: true } : login_of(action, { oauth_token, oauth_verifier });
  return { resume_key: String(resume), brought, query };
}

/** By the provider that the workflow asked, whatever the address says. */
const login_of = (action: Action, answer: Query): Query =>
  get_oauth_authenticator(action.get_static_property('oauth_provider'))?.get_data_for_login(
    answer,
  ) ?? { aborted: true };
