import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Expression } from '@/lang/expressions/Expression';
import type { ObjectLiteral } from '@/lang/expressions/ObjectLiteral';

/** The background stripes of an older web page: its style's, where it has one. */
export function get_stripes(element: GenericElement): Expression[] {
  const stripes = (element.get_style_if_exists() ?? element).property('stripes');
  return 'entries' in stripes ? (stripes as ObjectLiteral).entries() : [];
}

/** What a new stripe has. */
export const stripe_defaults = {
  bgcolor: '#AAAAAA',
  background_style: 'bgcolor',
  boxshadow_horizontal: 0,
  border_style: 'none',
  border_roundness: 0,
  border_width: 1,
  border_color: '#6B6B6B',
};
