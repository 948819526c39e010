import { PROTECTED_WEB_PAGE_NAMES } from '@/constants/app_json';
import { ILLEGAL_PAGE_NAMES } from '@/constants/routes';
import { or_throw } from '@/lib';
import { UnexpectedError } from '@/u/shared/errors';

/** The name of the built-in index page. */
export const BUILT_IN_INDEX = 'index';
/** The name of the first mobile view that the editor makes. */
export const MOBILE_ROOT_DEFAULT_NAME = 'Home';

/** A message for the app's author, or the name as it may be used. */
type NameCheck = [error: string | undefined, accepted: string];

const accept = (name: string): NameCheck => [undefined, name];
const refuse = (message: string): NameCheck => [message, ''];

export function sanitize_page_name(name?: string | null): string {
  return (name ?? '').toLowerCase().replace(/[^a-z0-9-]/g, '_');
}

const is_reserved = (name: string) => PROTECTED_WEB_PAGE_NAMES.has(name.toLowerCase());

/** Pages, mobile views and reusable elements share one name space. */
const pages_by_name = { sanitize_name_fn: sanitize_page_name };

interface PageName {
  name: string;
  /** The page that is to get the name: its own name is no duplicate. */
  page_id?: string;
  allow_duplicates?: boolean;
  skip_sanitize?: boolean;
}

export function validate_page_name({
  name,
  page_id,
  allow_duplicates,
  skip_sanitize,
}: PageName): NameCheck {
  const candidate = skip_sanitize ? name : sanitize_page_name(name);
  if (!candidate) return refuse('Please enter a page name');
  const taken = allow_duplicates ? undefined : page_name_taken(candidate, name, page_id);
  if (taken) return refuse(taken);
  if (ILLEGAL_PAGE_NAMES.some((pattern) => pattern.test(candidate))) {
    return refuse(
      `Unfortunately, you can't name a page "${name}" because it is a reserved keyword on the Kestro platform. Please try a different name.`,
    );
  }
  return accept(candidate);
}

function page_name_taken(candidate: string, typed: string, page_id?: string): string | undefined {
  const app = or_throw().app();
  const reserved = (kind: string, indent: number) =>
    `Unfortunately, you can't name a ${kind} "${typed}" because it is a reserved name.\n${' '.repeat(indent)}Please use a different name.`;

  if (is_reserved(candidate)) return reserved(app.has_web_app() ? 'page' : 'view', 8);
  const page = app.get_page_by_name(candidate, pages_by_name);
  if ((page && page.id() !== page_id) || app.get_custom_by_name(candidate)) {
    return `You already have a page${or_mobile_view()} or reusable element named "${typed}" in your app. Please use a different name.`;
  }
  if (!app.has_mobile_app() && app.get_mobile_view_by_name(candidate, pages_by_name)) {
    return reserved('page', 10);
  }
  return undefined;
}

const or_mobile_view = () => (or_throw().app().has_mobile_app() ? ', mobile view,' : '');

/** For reusable elements; `id` is the one that is to get the name. */
export function validate_custom_name(name: string, id?: string): NameCheck {
  if (!name) return refuse('Please enter a name');
  const reserved = refuse(
    `Unfortunately, you can't name a reusable element "${name}" because it is a reserved name. Please use a different name.`,
  );
  if (is_reserved(name)) return reserved;

  const app = or_throw().app();
  const custom = app.get_custom_by_name(name);
  if ((custom && custom.id() !== id) || app.get_page_by_name(name)) {
    return refuse(
      `You already have a page${or_mobile_view()} or reusable element named ${name} in your app, please use a different name`,
    );
  }
  return app.has_mobile_app() || !app.get_mobile_view_by_name(name) ? accept(name) : reserved;
}

export function throw_if_invalid_page_name(page: Pick<PageName, 'name' | 'skip_sanitize'>): void {
  const [error] = validate_page_name({ name: page.name, skip_sanitize: page.skip_sanitize });
  if (error) throw new UnexpectedError(error);
}

/** The name itself, or the first free one of those with a number after it. */
export function generateUniqueBuiltInName(name: string): string {
  const app = or_throw().app();
  const is_taken = (candidate: string) =>
    app.get_page_by_name(candidate, pages_by_name) ||
    app.get_mobile_view_by_name(candidate, pages_by_name) ||
    app.get_custom_by_name(candidate);

  let free = name;
  for (let number = 1; is_taken(free); number++) free = `${name}${number}`;
  return free;
}
