/** Of the page's element wrapper, what is needed here. */
interface PageElement {
  css(style: Record<string, string>): unknown;
  text(): string;
  html(): string;
  html(content: string): unknown;
  on(event: 'click', handler: () => void): unknown;
}

/** A click on the element copies its text and says so for a second. Web pages only. */
export function copy_on_click(element: PageElement, mark_in_front = false, keep_style = false) {
  if (!keep_style) element.css({ 'user-select': 'all', cursor: 'pointer' });
  element.on('click', () => {
    if (element.text().includes('(copied)')) return;
    // The click has to select the text first.
    setTimeout(() => {
      document.execCommand('copy');
      const content = element.html();
      element.html(mark_in_front ? `(copied)  ${content}` : `${content}  (copied)`);
      setTimeout(() => element.html(content), 1000);
    }, 100);
  });
}
