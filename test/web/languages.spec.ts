/*
 * Checks which language an app's texts appear in, and that right-to-left text keeps its numbers in
 * order. The tests share one set of translated texts in `settings`, which is incomplete on purpose
 * of the checks: what a language lacks shows where the fallback comes from. A language can come
 * from the address, from an earlier choice in the visit or from what the browser asks for, and the
 * tests play these against each other. They look at the page, at the mails the server has taken
 * and at the HTML it sends.
 */
import { text as joined, on_tap, type Stored, value } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, open_page, web_address, web_page } from '../views.ts';

const fits = { fit_height: true, min_height_css: '0px' };
const text = (id: string, words: unknown, properties: Stored = {}) =>
  element('Text', id, { text: words, ...fits, ...properties });
const app_text = (text_id: string) => value('AppText', { text_id });
/**
 * The text isn't empty, so this is a yes. Joined into a text it has to be put into words, which is
 * where `BUILT_IN` comes in.
 */
const is_member = value('ArbitraryText', { arbitrary_text: 'a' }, { name: 'is_not_empty' });

/**
 * Only English has `bye`, and only German has a word for yes. The keys are written like de_de,
 * while addresses and browsers say de-DE or just he.
 */
const settings = {
  text: {
    en_us: { USER_TEXTS: { hello: 'Hello', bye: 'Goodbye' } },
    de_de: { USER_TEXTS: { hello: 'Hallo' }, BUILT_IN: { YES: 'ja' } },
    he_il: { USER_TEXTS: { hello: 'שלום' } },
  },
};

/**
 * Without a language no parameters are added, so the address of the next page says nothing about
 * it.
 */
const to = (element_id: string, lang?: string): [string, Stored] => [
  'ChangePage',
  {
    element_id,
    add_parameters: !!lang,
    url_parameters: { 0: { key: 'lang', value: lang } },
  },
];
const button = (id: string) => element('Button', id, { text: id, ...fits });

test('a visitor chooses his language; it stays for his visit, and mails speak it, too', async ({
  page,
  server,
}) => {
  const greeting = text('greeting', app_text('hello'));
  const mail: [string, Stored] = [
    'SendEmail',
    {
      to: 'ann@example.com',
      subject: app_text('hello'),
      body: joined(app_text('bye'), ' ', is_member),
    },
  ];
  const pages = [
    web_page(
      'index',
      {},
      {
        elements: [greeting, button('German'), button('unknown'), button('next')],
        workflows: [
          on_tap('German', to('index', 'de-DE')),
          on_tap('unknown', to('index', 'xx')),
          on_tap('next', to('other')),
        ],
      },
    ),
    web_page(
      'other',
      {},
      { elements: [greeting, button('write')], workflows: [on_tap('write', mail)] },
    ),
  ];
  await open_page(page, server, { pages, settings });
  await expect(page.getByText('Hello')).toBeVisible();
  await page.getByText('German').click();
  await expect(page.getByText('Hallo')).toBeVisible();
  expect(await page.evaluate('document.documentElement.lang')).toBe('de-DE');

  // Nothing is loaded for the language that is spoken, nor for one that nobody speaks.
  await page.evaluate('globalThis.is_same_document = true');
  // German is already spoken and nobody speaks xx. The address changes in both cases, but the mark
  // set on the global object is still there, which a newly loaded document wouldn't have.
  for (const [name, lang] of [
    ['German', 'de-DE'],
    ['unknown', 'xx'],
  ] as const) {
    await page.getByText(name).click();
    await expect(page).toHaveURL(new RegExp(`lang=${lang}`));
    expect(await page.evaluate('is_same_document')).toBe(true);
  }

  // This address carries no language, so the German greeting can only come from the choice made
  // before.
  await page.getByText('next').click();
  await expect(page.getByText('Hallo')).toBeVisible();
  expect(new URL(page.url()).search).toBe('');
  await page.getByText('write').click();
  // The body is put together from three parts: 'Goodbye' because German lacks `bye`, a space, and
  // 'ja' for the yes.
  await expect.poll(() => server.mails).toMatchObject([{ subject: 'Hallo', body: 'Goodbye ja' }]);
});

test('in a Hebrew text the numbers stand in their order', async ({ page, server }) => {
  // Hebrew runs from right to left, so the 3, which is read first, must stand further right than
  // the 0.
  const free = '3 מקומות פנויים, 0 ממתינים';
  const elements = [
    text('words', free, { order: 0 }),
    text('marked', `[center]${free}[/center]`, { order: 1 }),
    element('Button', 'pressed', { text: free, order: 2, ...fits }),
    element('Link', 'followed', { text: free, order: 3, ...fits }),
    element('Checkbox', 'ticked', {
      label: free,
      order: 4,
      single_height: true,
      min_height_css: '40px',
    }),
  ];
  await open_page(page, server, { pages: [web_page('index', {}, { elements })] });
  /** How far each number stands from the left. */
  const numbers = (id: string) =>
    page.locator(`.${id}`).evaluate((node) => {
      // Takes out empty texts.
      node.normalize();
      // Takes the first text in the element. Each digit in it is then measured by a range of one
      // character, whose box gives its distance from the left.
      const words = document.createTreeWalker(node, NodeFilter.SHOW_TEXT).nextNode() as Text;
      return [...words.data.matchAll(/\d/g)].map(({ index }) => {
        const range = document.createRange();
        range.setStart(words, index);
        range.setEnd(words, index + 1);
        return range.getBoundingClientRect().x;
      });
    });
  // The last entry becomes the selector `.ticked label`, a label inside the checkbox. If no digits
  // are found both values are 0, and the comparison fails.
  for (const id of ['words', 'marked', 'pressed', 'followed', 'ticked label']) {
    const [three = 0, none = 0] = await numbers(id);
    expect(three, id).toBeGreaterThan(none);
  }
});

test('the words of a document are in the language of its address, else in that of its reader', async ({
  page,
  server,
}) => {
  const pages = [web_page('index', { title: app_text('hello') })];
  await open_page(page, server, { pages, settings });
  const url = web_address(server, 'small-app');
  // Fetches the document anew with a chosen header and reads the title from the HTML as it was
  // sent, before any script could change it.
  const title = (address: string, language: string) =>
    page.evaluate(
      async ([from, speaks]) => {
        const document = await fetch(from, { headers: { 'accept-language': speaks } });
        return /<title>(.*)<\/title>/.exec(await document.text())?.[1];
      },
      [address, language] as const,
    );
  // Nobody translated into French, so the next wish counts: German at 0.8 goes before English at
  // 0.5. Below, the address beats the header, `he` is enough to find he_il, and French alone ends
  // at the English text.
  expect(await title(url, 'fr-FR,de-DE;q=0.8,en;q=0.5')).toBe('Hallo');
  expect(await title(`${url}/?lang=he_il`, 'de-DE')).toBe('שלום');
  expect(await title(`${url}/?lang=he`, 'de-DE')).toBe('שלום');
  expect(await title(url, 'fr')).toBe('Hello');
});

test.describe('in a browser that speaks Austrian German', () => {
  // The app has no de-AT, only de_de, so the language has to match without the country. The
  // address with `lang=he` then overrules the browser.
  test.use({ locale: 'de-AT' });
  test('a page speaks the German that its app knows, or another language by its short name', async ({
    page,
    server,
  }) => {
    const elements = [text('greeting', app_text('hello'))];
    await open_page(page, server, { pages: [web_page('index', {}, { elements })], settings });
    await expect(page.getByText('Hallo')).toBeVisible();
    await page.goto(`${web_address(server, 'small-app')}/?lang=he`);
    await expect(page.getByText('שלום')).toBeVisible();
  });
});
