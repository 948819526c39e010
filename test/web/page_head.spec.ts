/*
 * Checks what the server writes into the document of a page for readers that may run no scripts.
 * One dish is stored, and its page takes title, description and header from the dish's fields. The
 * browser first opens the page and runs its scripts, then the raw HTML is fetched and its head
 * compared.
 */
import { value, text as words } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { open_page, web_address, web_page } from '../views.ts';

const id = '1710000000010x000000000000000001';
/**
 * Wraps permissions as a role for everyone. The dish's list names its name and Slug but not its
 * cost, so the cost has to stay out of the head.
 */
const everyone = (permissions: object) => ({ everyone: { permissions } });
const field = { display: 'text', value: 'text' };
const user_types = {
  dish: {
    display: 'Dish',
    fields: { name_text: field, cost_text: field },
    privacy_role: everyone({ view_fields: { 0: 'name_text', 1: 'Slug' }, search_for: true }),
  },
};
const of_dish = (name: string) => value('CurrentPageItem', {}, { name });

test('search engines, link previews and trackers find what an author has written for them', async ({
  page,
  server,
}) => {
  server.write([
    {
      id,
      type: 'custom.dish',
      changes: { name_text: 'Fish & `<b>`', cost_text: 'secret', Slug: 'fish-and-chips' },
    },
  ]);
  const name = of_dish('name_text');
  const dish = web_page('dish', {
    page_item_type: 'custom.dish',
    title: 'A dish',
    meta_title: words(name, ' at the "Anchor"'),
    meta_description: words('It costs ', of_dish('cost_text'), '.'),
    meta_image: 'https://anchor.example/fish.png',
    html_header: words('<script>dish = `', name, '`</script>'),
  });
  // In a JavaScript replacement string, $& stands for the matched text. It comes out unchanged
  // only if the header isn't inserted as such a string.
  const settings = { custom_header_meta_tag_content: '<script>tracker = "$&"</script>' };
  await open_page(page, server, { pages: [dish], user_types, settings }, 'dish/fish-and-chips');
  await expect.poll(() => page.title()).toBe('A dish');
  // The name stands inside a template literal of the script. Its own backticks arrive as &#96; and
  // so can't end the literal early. Scripts don't decode entities, so they stay in the value.
  expect(await page.evaluate('[tracker, dish]')).toEqual(['$&', 'Fish &amp; &#96;&lt;b&gt;&#96;']);

  const status = (path: string) =>
    page.evaluate(
      async (from) => (await fetch(from)).status,
      `${new URL(page.url()).origin}/${path}`,
    );
  // The page answers with and without the version in its path, and an unknown name gets a real
  // 404, not a page that merely says so.
  expect([await status('dish'), await status('version-test/dish'), await status('gone')]).toEqual([
    200, 200, 404,
  ]);

  // The dish can be addressed by its slug or its id, and both have to lead to the same head.
  for (const place of ['fish-and-chips', id]) {
    const address = `${web_address(server, 'small-app')}/dish/${place}`;
    const document = await page.evaluate(async (from) => (await fetch(from)).text(), address);
    const head = /<head>(.*)<\/head>/s.exec(document)?.[1];
    // The same text serves as title and as attribute, so the quotes are escaped too, while
    // backticks do no harm here.
    const title = 'Fish &amp; `&lt;b&gt;` at the &quot;Anchor&quot;';
    expect(head).toContain(`<title>${title}</title>`);
    expect(head).toContain(`<meta property="og:title" content="${title}" />`);
    // Not everybody may know that.
    expect(head).toContain('<meta name="description" content="It costs ." />');
    expect(head).toContain(
      '<meta property="og:image" content="https://anchor.example/fish.png" />',
    );
  }
});
