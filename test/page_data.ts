import type { Page } from '@playwright/test';

/** What an expression over the app's data gives in the page: "loading" until all that it reads has come. */
export async function read(page: Page, expression: string): Promise<unknown> {
  // A page that has just been opened may have no app yet.
  await page.waitForFunction('globalThis.Lib?.()');
  return page.evaluate(`(() => {
    const db = client_db.instance();
    const titles = (list) => list.all().map((book) => book.child('title_text').get());
    try {
      return ${expression};
    } catch (error) {
      if (error.not_ready_key) return 'loading';
      throw error;
    }
  })()`);
}
