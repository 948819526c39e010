import { type Component, createContext, type JSX } from 'solid-js';
import type { ElementInstance } from '@/core/element_instance';

export interface WrapperProps {
  instance: ElementInstance;
  style?: JSX.CSSProperties;
  children?: JSX.Element;
}

// biome-ignore lint/suspicious/noExplicitAny: the component that asks for one knows its properties.
type Supplied = Component<any>;

/** What the editor's canvas draws in place of, around or beside the elements. */
export interface EditorContextValue {
  /** Around every element. */
  wrapper?: Component<WrapperProps>;
  customElementChildrenComponent?: Supplied;
  swipeActionContainerComponent?: Supplied;
  editRepeatingList?: Supplied;
  editRepeatingTable?: Supplied;
  pageFixedElements?: Supplied;
  repeatingGroupImplementation?: Supplied;
  tableMainAxisDividers?: Supplied;
  tableIndexMarkers?: Supplied;
  webViewPreviewComponent?: Supplied;
  addDropSectionComponent?: Supplied;
  dropSectionComponent?: Supplied;
  /** The type of the element that is being dragged from the toolbox. */
  isDraggingNewElementTypeFromVisualToolbox?(): string | undefined;
  state?: {
    hoverState: Record<string, { hovered: boolean } | undefined>;
    descendantSelected: Record<string, boolean | undefined>;
    elements: Record<
      string,
      { instance: ElementInstance; descendantDraggedOver(): boolean } | undefined
    >;
  };
}

/** Nothing outside the editor. */
export const EditorContext = createContext<EditorContextValue>();
export default EditorContext;

/** The divider before the first row or column, among those that go by the ids of elements. */
export const FIRST_DIVIDER = Symbol('FIRST');
