import { by_id, text, value } from '../stored_forms.ts';

const page_width = value('PageData', { name: 'Current Page Width' });
const is_narrow = value(
  'PageData',
  { name: 'Current Page Width' },
  { name: 'less_than', args: 360 },
);

const books = (...operators: Parameters<typeof value>[2][]) =>
  value('Search', { type_to_find: 'custom.book' }, ...operators);

const still_to_read = {
  name: 'filtered',
  properties: { constraints: { 0: { key: 'finished_boolean', constraint_type: 'not true' } } },
};
const shortest_first = { name: 'sorted', properties: { sort_field: 'pages_number' } };
/** Search for books:filtered:sorted by pages:items until 3:each item's title join with ", " */
const next_titles = books(
  still_to_read,
  shortest_first,
  { name: 'limit_to', args: 3 },
  { name: 'title_text' },
  { name: 'join', args: ', ' },
);
const pages_to_read = books(still_to_read, { name: 'pages_number' }, { name: 'sum' });

const novel = value('OneOptionValue', { option_set: 'option.genre', option_value: 'novel' });

/** Greets whoever is there, and leads to the view on which a book is added. */
export const home = {
  id: 'home',
  name: 'Home',
  type: 'Page',
  is_mobile_view: true,
  properties: {
    title: 'Reading list',
    container_layout: 'column',
    element_version: 5,
    responsive_version: 1,
    use_gap: true,
    row_gap: 16,
  },
  elements: by_id(
    {
      id: 'home_greeting',
      type: 'Text',
      default_name: 'Text A',
      style: 'Text_title_',
      properties: {
        text: text('Welcome back, ', value('CurrentUser', {}, { name: 'name_text' })),
        order: 1,
        fit_height: true,
      },
      states: {
        0: {
          name: 'nobody is logged in',
          condition: value('CurrentUser', {}, { name: 'not_logged_in' }),
          properties: { text: 'Welcome!', font_color: '#6C757D' },
        },
      },
    },
    {
      id: 'home_add',
      type: 'Button',
      default_name: 'Button A',
      style: 'Button_main_',
      properties: { text: 'Add a book', order: 2, min_height_css: '48px', single_height: true },
    },
    {
      id: 'home_next',
      type: 'Text',
      default_name: 'Text C',
      properties: { text: text('Up next: ', next_titles), order: 4, fit_height: true },
    },
    {
      id: 'home_pages',
      type: 'Text',
      default_name: 'Text D',
      properties: {
        text: text(
          books(still_to_read, { name: 'count' }),
          ' books and ',
          pages_to_read,
          ' pages to go',
        ),
        order: 5,
        fit_height: true,
      },
    },
    {
      id: 'home_width',
      type: 'Text',
      default_name: 'Text B',
      properties: { text: text('This view is ', page_width, ' wide'), order: 3, fit_height: true },
      states: {
        0: {
          name: 'the view is narrow',
          condition: is_narrow,
          properties: { text: 'Turn the phone to see more' },
        },
      },
    },
  ),
  workflows: by_id({
    id: 'home_add_pressed',
    type: 'ButtonClicked',
    properties: { element_id: 'home_add' },
    actions: {
      0: {
        id: 'home_to_add_book',
        type: 'MobileNavigate',
        properties: {
          element_id: 'add_book',
          navigation_type: 'stack',
          param_values: { 0: { param_id: 'genre', param_value: novel } },
        },
      },
    },
  }),
};
