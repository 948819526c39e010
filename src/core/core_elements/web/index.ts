import type { ElementDefinition } from '@/lang/contracts/element_definition';
import group from '../components/GroupComponent';
import page from '../components/PageComponent';
import text from '../components/TextComponent';

/** What web pages add to the element types, by their names. */
export const web_halves: Readonly<Record<string, Partial<ElementDefinition>>> = {
  Page: { solid_component: page },
  Group: { solid_component: group },
  Text: { solid_component: text },
  Shape: { get_html: () => '<div></div>' },
};
