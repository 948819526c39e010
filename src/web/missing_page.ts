import './missing_page.css';
import { appquery } from '@/lang/appquery';
import { OwnerError } from '@/u/shared/errors';

/** Says on the page, too, what the app lacks: its author may well be the first who sees it. */
export function missing_page(name: string): OwnerError {
  const has_pages = [...appquery.pages()].some((page) => !page.is_mobile());
  const text = has_pages
    ? `This app has no page named “${name}”, nor one named “404”.`
    : 'This app has no pages yet.';
  const notice = document.createElement('p');
  notice.className = 'missing-page';
  notice.textContent = text;
  document.body.append(notice);
  return new OwnerError(text);
}
