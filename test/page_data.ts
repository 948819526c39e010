import type { Page } from '@playwright/test';

/** What an expression over the app's data gives in the page, once all that it reads has loaded. */
export const read = (page: Page, expression: string) =>
  page.evaluate(`(() => {
    const db = client_db.instance();
    const titles = (list) => list.all().map((book) => book.child('title_text').get());
    try {
      return ${expression};
    } catch (error) {
      if (error.not_ready_key) return 'loading';
      throw error;
    }
  })()`);
