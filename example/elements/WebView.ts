/*
 * Builds the phone's view whose one element shows the page `index`.
 */
import { view } from './view.ts';

export const WebView = view('WebView', {
  web_page: {
    type: 'WebView',
    properties: { page: 'index', min_width_css: '100%', min_height_css: '400px' },
  },
});
