import { track } from '@/client/analytics';
import { EditorType } from '@/constants/editor_types';
import { SCROLLABLE_VIEW_TYPES, ViewType } from '@/constants/mobile_views';
import type { EditedApp, EditedElement, EditorLib } from '@/editor/host';
import type { EditorField, FieldMetadata, FieldsMetadata } from '@/lang/contracts/fields';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Expression } from '@/lang/expressions/Expression';
import type { ObjectLiteral } from '@/lang/expressions/ObjectLiteral';
import { type LibObject, or_throw } from '@/lib';
import * as scaffolds from './list_scaffolds';
import { once_loaded, read_whole } from './once_loaded';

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

// For the editor.

const scrollable: ReadonlySet<string> = new Set(SCROLLABLE_VIEW_TYPES);

const choices: Record<string, string> = {
  [ViewType.SCROLLABLE]: 'Scrollable',
  [ViewType.NOT_SCROLLABLE]: 'Not scrollable',
  [ViewType.VERTICAL_LIST]: 'Vertical List',
  [ViewType.SECTION_LIST]: 'Section List',
};

export const view_type_field = (view: EditedElement): EditorField => ({
  name: 'view_type',
  caption: 'View type',
  editor: EditorType.Dropdown,
  set: new ((or_throw() as LibObject & EditorLib).sets.get_set('Object'))(choices),
  on_change: (type) => setElementViewType(view, type, true),
});

export const view_type_field_metadata = (
  condition?: FieldMetadata['condition'],
): FieldsMetadata => ({
  view_type: {
    caption: 'View type',
    ktype_id: 'text',
    condition,
    validate: (view) => Object.hasOwn(choices, view.get_static_property('view_type')),
  },
});

/** Puts into the view what its new type shows, and keeps the rest for when it changes back. */
export function setElementViewType(view: EditedElement, type: string, reports: boolean): void {
  const read = () => {
    view.get_static_property('backdrop_background_style');
    read_whole(view);
  };
  once_loaded(read, () => change_content(view, type, reports));
}

function change_content(view: EditedElement, type: string, reports: boolean): void {
  if (type === ViewType.VERTICAL_LIST) {
    scaffolds.removeViewElements(view);
    scaffolds.addVerticalList(view);
  } else if (type === ViewType.SECTION_LIST) {
    scaffolds.removeViewElements(view);
    scaffolds.addSectionList(view);
  } else {
    scaffolds.removeLists(view);
    scaffolds.addViewElements(view);
    if (type === ViewType.SCROLLABLE) view.set_property('container_vert_alignment', 'flex-start');
    const has_gradient = view.get_static_property('backdrop_background_style') === 'gradient';
    // What scrolls can't take a gradient along.
    if (has_gradient && scrollable.has(type)) {
      view.set_property('backdrop_background_style', 'none');
    }
  }
  (or_throw().app() as EditedApp).commit_merge();
  if (!reports) return;
  track('Element Edited', {
    app: or_throw().appname(),
    view_name: view.get_name(),
    type: view.type(),
    action: 'View type set',
    value: type,
  });
}
