/*
 * Types, pastes and composes numbers and dates into fields as people of several languages would,
 * and checks what the field shows and what value the page gets. The table `languages` holds the
 * cases; for each language one page is built with a field and an echo text per case. The test
 * works through the cases in order: it enters the keys, leaves the field, and compares the field
 * with `shown` and the echo with `value`. Fields keep what was entered, so a case must not use
 * another's field.
 */
import type { Page } from '@playwright/test';
import { told_by, text as words } from '../../example/app/stored_forms.ts';
import { expect, test } from '../fixtures.ts';
import { element, open_page, web_page } from '../views.ts';

const size = { single_height: true, min_height_css: '40px' };
const price = { content_format: 'currency', content: 1234.56 };
/**
 * The value is a fraction: 0.25 stands in the field as 25%, and '257%' gives back 2.57.
 */
const share = { content_format: 'percentage', content: 0.25 };
const grouped = { content_format: 'float_number', content: 1234.56, show_thousands: true };
const decimal = { content_format: 'float_number' };
const fixed = { ...decimal, decimal_place: 2 };
const whole = { content_format: 'int_number' };
const in_thousands = { ...whole, show_thousands: true, content: 1234567 };
const date = { content_format: 'date' };

/**
 * Selects what is in the field, so the next key or paste replaces it.
 */
const all = ['Control+a'];
const back = 'Backspace';
const paste = (text: string) => ({ paste: text });
/** As keyboards of many languages do, also with digits: the text stands in the field before it is chosen. */
const compose = (text: string) => ({ compose: text });

/**
 * A string that begins with a capital letter from A to Z is pressed as a key, such as 'End' or
 * 'Control+z'; any other is typed letter by letter. `value` is the beginning of what the echo
 * shows after '<', so '78' is looked for as '<78', and '>' says that the field has no value at
 * all.
 */
type Case = [
  properties: object,
  keys: (string | { paste: string } | { compose: string })[],
  shown: string,
  value: string,
];

/**
 * A separator is read by what follows it, not by the language alone. In English '1,5' means 1.5
 * but '1,234' means 1234; in German '1.5' means 1,5 and '1.234' means 1234. Whole numbers are cut
 * and not rounded, so '89012.9' gives 89012, while prices are rounded to two places, -2.349 giving
 * -2.35. A date left unfinished, such as '12/3', keeps the letters of its pattern and gives no
 * value.
 */
const languages: Record<string, Case[]> = {
  en_us: [
    [price, [...all, back, '78'], '$78', '78'],
    [price, [...all, '78'], '$78', '78'],
    [price, [...all, paste('$1,200.50')], '$1,200.5', '1200.5'],
    [price, ['End', back], '$1,234.5', '1234.5'],
    [price, ['End', back, back, back, back], '$123', '123'],
    [price, ['End', back, 'Control+z'], '$1,234.56', '1234.56'],
    [price, ['End', back, 'Control+z', 'End', back, '9'], '$1,234.59', '1234.59'],
    [price, ['Home', '9', 'Control+z'], '$1,234.56', '1234.56'],
    [price, ['Home', '9'], '$91,234.56', '91234.56'],
    [price, [...all, back], '', ''],
    [price, [...all, '1,5'], '$1.5', '1.5'],
    [price, [...all, '-2.349'], '-$2.35', '-2.35'],
    [price, [...all, '8.575'], '$8.58', '8.58'],
    [{ ...price, currency_symbol: 'Rs. ' }, ['End', back], 'Rs. 1,234.5', '1234.5'],
    [{ ...price, always_show_decimals: true }, ['End', back], '$1,234.50', '1234.5'],
    [share, [...all, '30'], '30%', '0.3'],
    [share, ['End', '7'], '257%', '2.57'],
    [share, ['End', back, back, '8'], '28%', '0.28'],
    [grouped, [...all, back, '78'], '78', '78'],
    [grouped, ['End', back, back, back, back], '123', '123'],
    [fixed, ['1,5'], '1.50', '1.5'],
    [decimal, ['1,5'], '1.5', '1.5'],
    [decimal, ['1,234'], '1234', '1234'],
    [decimal, [paste('about 12.50 kg')], '12.5', '12.5'],
    [whole, [paste('12.50')], '12', '12'],
    [whole, ['12.50'], '12', '12'],
    [in_thousands, [...all, '89012.9'], '89,012', '89012'],
    [in_thousands, ['End', back], '123,456', '123456'],
    [date, ['12/3/2026'], '12/03/2026', 'Dec 3, 2026'],
    [date, ['1/2/26'], '01/02/26yy', '>'],
    [date, ['12/3'], '12/3d/yyyy', '>'],
    [{ content_format: 'date_2' }, [...all, paste('1990-03-04')], '04.03.1990', 'Mar 4, 1990'],
    [{ content_format: 'date_2' }, [paste('1990-03-04')], '04.03.1990', 'Mar 4, 1990'],
    [date, [...all, paste(' 1990/3/4')], '03/04/1990', 'Mar 4, 1990'],
  ],
  de_de: [
    [price, [...all, '1,5'], '$1,5', '1,5'],
    [price, ['End', back], '$1.234,5', '1234,5'],
    [decimal, ['1.5'], '1,5', '1,5'],
    [decimal, ['1.234'], '1234', '1234'],
    [whole, [paste('12.50')], '12', '12'],
    [whole, ['12.50'], '12', '12'],
    [whole, ['1.250'], '1250', '1250'],
  ],
  ja_jp: [
    [decimal, [compose('１２．５')], '12.5', '12.5'],
    [price, [...all, '－１，２００円'], '-$1,200', '-1200'],
  ],
  ar_eg: [[decimal, ['١٬٢٣٤٫٥'], '1234.5', '1234.5']],
};

/**
 * Builds the text up as an input method does, one character more at a time with the caret at its
 * end: '１２．５' takes four steps. The composition is left open here, and the caller finishes it by
 * inserting the whole text.
 */
async function put_together(page: Page, text: string): Promise<void> {
  const browser = await page.context().newCDPSession(page);
  for (let end = 1; end <= text.length; end++) {
    const range = { selectionStart: end, selectionEnd: end };
    await browser.send('Input.imeSetComposition', { text: text.slice(0, end), ...range });
  }
}

for (const [app_language, cases] of Object.entries(languages)) {
  // The group has no title; it is there to keep the browser's locale to the one language.
  test.describe(() => {
    // A device's language goes before the app's where the app speaks it.
    test.use({ locale: app_language.replace('_', '-') });
    test(`a field gives the number or the day that somebody means: ${app_language}`, async ({
      page,
      server,
    }) => {
      // Field and echo share the case's index in their ids, and the test finds them by it again.
      // The signs '<' and '>' around the value make an empty one visible as '<>'.
      const elements = cases.flatMap(([properties], at) => [
        element('Input', `field_${at}`, { order: at, placeholder: ' ', ...size, ...properties }),
        element('Text', `echo_${at}`, {
          order: at,
          fit_height: true,
          text: words('<', told_by(`field_${at}`, 'get_data'), '>'),
        }),
      ]);
      const pages = [web_page('index', {}, { elements })];
      await open_page(page, server, { pages, settings: { app_language } });
      for (const [at, [, keys, shown, value]] of cases.entries()) {
        // Names the case in a failed check, as many of them run in one test.
        const what = `${at}: ${JSON.stringify(keys)}`;
        const field = page.locator(`.field_${at}`);
        await field.click();
        await page.waitForTimeout(50);
        for (const key of keys) {
          if (typeof key !== 'string') {
            // The order matters: the text first stands in the field as a composition, and the
            // insertion that follows settles it. A paste skips the first step and arrives in one
            // piece.
            if ('compose' in key) await put_together(page, key.compose);
            await page.keyboard.insertText('paste' in key ? key.paste : key.compose);
          } else if (/^[A-Z]/.test(key)) await page.keyboard.press(key);
          else await page.keyboard.type(key);
        }
        // The checks look at the field after it is left, when '1,5' with two fixed places has
        // become '1.50'.
        await field.blur();
        // Soft, so that one wrong case doesn't keep the later ones from being tried.
        await expect.soft(field, what).toHaveValue(shown);
        await expect.soft(page.locator(`.echo_${at}`), what).toContainText(`<${value}`);
      }
    });
  });
}
