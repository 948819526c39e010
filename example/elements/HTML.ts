/*
 * Puts one counter on a page twice, inline and in a frame with its own document.
 */
import type { Elements } from '../app/stored_forms.ts';
import { page } from './view.ts';

/**
 * The script looks up fixed ids, so a second copy needs a document of its own. Number turns the
 * text '0' into 0 before adding; without it the result would be '01'.
 */
const counter = [
  '<button id="more">Count</button> <output id="count">0</output>',
  '<script>document.querySelector("#more").onclick = () => {',
  '  const count = document.querySelector("#count");',
  '  count.textContent = Number(count.textContent) + 1;',
  '}</script>',
].join('\n');

const elements: Elements = {
  html_inline: { type: 'HTML', properties: { html: counter, fit_height: true } },
  html_in_frame: {
    type: 'HTML',
    properties: {
      html: `<style>body { background: #F6E9F0; font-family: sans-serif }</style><p>A document of its own.</p>${counter}`,
      useiframe: true,
      single_height: true,
      min_height_css: '120px',
    },
  },
};

/** Markup of the author, which phones don't draw. */
export const HTML_page = page('HTML', elements);
