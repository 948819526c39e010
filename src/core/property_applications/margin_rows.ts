/*
 * Describes the margin inputs twice, as rows for one form of the editor's panel and as metadata
 * keyed by field name for another. Both take names and captions from one table and share one test,
 * so they appear for the same elements.
 */
import { EditorType } from '@/constants/editor_types';
import type { EditorField, FieldsMetadata } from '@/lang/contracts/fields';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { is_responsive_v1_or_higher } from './margins';

/* How the editor's panels offer margins. */

const SECTION = 'Margins';
const label = { section: SECTION, short_caption: false };

/**
 * This order is the order in which the inputs are listed.
 */
const sides = [
  ['margin_top', 'Top'],
  ['margin_bottom', 'Bottom'],
  ['margin_left', 'Left'],
  ['margin_right', 'Right'],
] as const;

const has_margins = (element: GenericElement): boolean =>
  is_responsive_v1_or_higher(element) && !element.no_margins();

/** On phones what stands in a row has no margin above. */
const is_in_row = (element: GenericElement): boolean =>
  element.root_is_mobile() && element.parent()?.get_static_property('container_layout') === 'row';

export const margin_label: EditorField[] = [
  {
    name: 'margin_label',
    editor: EditorType.Label,
    label_text: 'Margins',
    condition: has_margins,
    pretty: label,
  },
];

/**
 * Here disabled is settled once, for the element passed in, while condition stays a function that
 * is asked later. Rows must be built anew when the element moves into or out of a row.
 */
export const margin_fields = (element: GenericElement): EditorField[] =>
  sides.map(([name, caption]) => ({
    name,
    caption,
    long_caption: `${caption} margin`,
    editor: EditorType.StaticNumber,
    only_integers: true,
    can_be_transitioned: true,
    condition: has_margins,
    disabled: name === 'margin_top' && is_in_row(element),
    pretty: { section: SECTION },
  }));

export const disabled_margin_top_label: EditorField = {
  name: 'disabled_margin_top',
  editor: EditorType.Label,
  label_text: 'Top margins are not applied to children of a row',
  // Holds exactly when the top margin is both offered and disabled, so the label explains the
  // disabled input.
  condition: (element: GenericElement) => has_margins(element) && is_in_row(element),
  pretty: label,
};

export const margin_fields_metadata = (_element: GenericElement): FieldsMetadata =>
  Object.fromEntries(
    sides.map(([name, caption]) => [
      name,
      { caption, ktype_id: 'number', condition: has_margins, can_be_transitioned: true },
    ]),
  );
