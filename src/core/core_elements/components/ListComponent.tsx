/** @jsxImportSource solid-js */
import { createSignal, type JSX, useContext } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { type ContainerProperties, containerProperties } from './container_wrappers';
import { createElement, type ElementProps } from './createElement';
import { EditorContext } from './EditorContext';
import { getItemGap, getSeparatorDiv } from './list_separators';
import { ComponentStyle } from './properties';
import { basicStyling } from './styling';

type Properties = ElementProps & ContainerProperties & { isSectionList: boolean };

/**
 * A child that is missing or has no order counts as 0.
 */
const order_of = (child: WebElementInstance | undefined): number =>
  child?.get_static_property('order') ?? 0;

/** Before and behind all elements that an author has placed. */
const BEFORE_ALL = '-3000000';
/**
 * CSS order places the drop areas by number and not by their position in the markup, so authored
 * orders have to stay between these two.
 */
const BEHIND_ALL = '30000000';

/** In the editor: the list that fills a phone's view. What it repeats, the canvas draws. */
function ListComponent(props: Properties): JSX.Element {
  const { instance } = props;
  // Read during setup, as Solid requires. In a running app it is undefined, and every part below
  // that depends on the editor drops out.
  const editor = instance.edit_mode() ? useContext(EditorContext) : undefined;
  // Called during setup already, whereas HorizontalListComponent waits until it is mounted.
  instance.mark_children_drawn();

  const children = () => instance.children;
  // Gives the first child of the type, or undefined.
  const find = (type: string) => children().find(({ element }) => element.type() === type);
  const list_item = () => find('VerticalListItem');
  const section_header = () => find('SectionHeader');
  // The repeated part begins at the section header where there is one, otherwise at the list item.
  const first_order = () => order_of(section_header() ?? list_item());
  // Anything ordered before the repeated part counts as a header, anything behind the list item as
  // a footer. With the section header at 2 and the item at 3, a child at 1 is a header and one at
  // 4 a footer; the section header itself is neither.
  const has_header = () => children().some((child) => order_of(child) < first_order());
  const has_footer = () => children().some((child) => order_of(child) > order_of(list_item()));

  // Each is switched by the toggle of its own add control. Dragging a new element shows both drop
  // areas without changing these signals, so afterwards each is open or closed as before.
  const [header_is_open, open_header] = createSignal(false);
  const [footer_is_open, open_footer] = createSignal(false);
  const is_dragging = () => !!editor?.isDraggingNewElementTypeFromVisualToolbox?.();
  const header_is_shown = () => header_is_open() || is_dragging();
  const footer_is_shown = () => footer_is_open() || is_dragging();
  // The add controls are siblings of the list, 40px outside its edges, while the drop areas lie
  // inside it and take part in its order. Both kinds vanish for a side that has its header or
  // footer. The section header is handed to the repeating part only in a section list.
  return (
    <>
      {editor?.addDropSectionComponent && !has_header() && (
        <Dynamic
          component={editor.addDropSectionComponent}
          condition={header_is_shown()}
          toggle={open_header}
          style={{ top: '-40px' }}
        />
      )}
      <div
        id={props.id}
        ref={props.ref}
        style={{ ...props.style, overflow: 'visible' }}
        classList={{ ...props.classList, [props.containerClass ?? '']: true }}
      >
        {editor?.dropSectionComponent && header_is_shown() && !has_header() && (
          <Dynamic component={editor.dropSectionComponent} style={{ order: BEFORE_ALL }} />
        )}
        {props.children}
        {editor?.editRepeatingList && (
          <Dynamic
            component={editor.editRepeatingList}
            order={order_of(list_item())}
            toCopyInstance={list_item()}
            separatorStyle={getSeparatorDiv(instance)}
            firstSeparatorStyle={getSeparatorDiv(instance, true)}
            itemGap={getItemGap(instance)}
            toCopyHeaderInstance={props.isSectionList ? section_header() : undefined}
            isSectionList={props.isSectionList}
          />
        )}
        {editor?.dropSectionComponent && footer_is_shown() && !has_footer() && (
          <Dynamic component={editor.dropSectionComponent} style={{ order: BEHIND_ALL }} />
        )}
      </div>
      {editor?.addDropSectionComponent && !has_footer() && (
        <Dynamic
          component={editor.addDropSectionComponent}
          condition={footer_is_shown()}
          toggle={open_footer}
          style={{ bottom: '-40px' }}
          isFooter
        />
      )}
    </>
  );
}

/** Below the bars, as high as what it holds. */
const fills_view = new ComponentStyle(
  (instance) => ({
    width: '100%',
    overflow: 'visible',
    height: 'max-content',
    'min-height': 0,
    'flex-shrink': 1,
    'flex-grow': 1,
    order: instance.get_static_property('order'),
  }),
  { outerPositioning: true },
);
/**
 * Kept apart from fills_view because it alone is marked noWaitVisible.
 */
const layer = new ComponentStyle((instance) => ({ 'z-index': instance.element.get_zindex() }), {
  outerPositioning: true,
  noWaitVisible: true,
});

/**
 * Binds isSectionList, so one component serves both plain and section lists. It stands behind the
 * spread and can't be overridden by the props. The styles start from basicStyling instead of
 * placedStyling, as layer and fills_view say where the list goes.
 */
export const list_component = (isSectionList: boolean) =>
  createElement(
    (props: Properties) => <ListComponent {...props} isSectionList={isSectionList} />,
    undefined,
    (element) => ({
      properties: containerProperties(false),
      styles: [...basicStyling(element), layer, fills_view],
    }),
  );
