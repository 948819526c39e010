/** @jsxImportSource solid-js */
import './canvas.css';
import { type JSX, splitProps } from 'solid-js';
import { render } from 'solid-js/web';
import { SAFE_AREA_TOP } from '@/constants/mobile';
import {
  EditorContext,
  type EditorContextValue,
  type WrapperProps,
} from '@/core/core_elements/components/EditorContext';
import { RenderElement } from '@/core/core_elements/components/RenderElement';
import type { InstanceMode } from '@/core/element_instance';
import { appquery } from '@/lang/appquery';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { or_throw } from '@/lib';
import type { AppData } from '@/mobile/app_data';
import { load_app, setup } from '@/web/index';
import { WebElementInstance } from '@/web/instance/WebElementInstance';
import {
  FixedElements,
  PageOfWebView,
  RepeatedCells,
  RepeatedList,
  RepeatedRows,
  SwipedAside,
} from './repeated.tsx';

const PHONE_WIDTH = 390;
const PHONE_HEIGHT = 844;
const PAGE_WIDTH = 1000;

const at_edge = { position: 'absolute', left: 0, width: `${PHONE_WIDTH}px` } as const;
/** The list that fills a view. */
const filling = { ...at_edge, top: `${SAFE_AREA_TOP}px` };
/** By type. What floats has its place in the root, and what a phone's view has at its edges lies over it. */
const places: Record<string, JSX.CSSProperties> = {
  Page: { position: 'relative' },
  AppBar: { ...at_edge, top: 0 },
  TabBar: { ...at_edge, bottom: 0 },
  VerticalList: filling,
  SectionList: filling,
  Sheet: { ...at_edge, bottom: 0, 'z-index': 1 },
  // What they hold decides on their height.
  ShortList: { display: 'block' },
  ShortListItem: { display: 'block' },
  VerticalListItem: { display: 'block' },
};

/** Around each element, so that the editor can find it, mark it and move it. */
function Wrapper(props: WrapperProps): JSX.Element {
  const [own, box] = splitProps(props, ['instance', 'style']);
  const { element } = own.instance;
  const style = () => ({
    ...own.style,
    ...places[element.type()],
    ...(element.type() === 'Page' &&
      element.root_is_mobile() && { 'min-height': `${PHONE_HEIGHT}px` }),
  });
  return <div class="canvas-wrapper" data-element={element.id()} style={style()} {...box} />;
}

const context: EditorContextValue = {
  wrapper: Wrapper,
  editRepeatingList: RepeatedList,
  editRepeatingTable: RepeatedRows,
  repeatingGroupImplementation: RepeatedCells,
  swipeActionContainerComponent: SwipedAside,
  pageFixedElements: FixedElements,
  webViewPreviewComponent: PageOfWebView,
};

/** What the runtime asks of the editor around it. */
function editor_of(get_root: () => WebElementInstance | undefined) {
  const design_tab = {
    responsive_mode_box: () => undefined,
    root_width: () => (get_root()?.element.root_is_mobile() ? PHONE_WIDTH : PAGE_WIDTH),
    get_instance: (element: GenericElement) =>
      get_root()?.find_instance_by_id_no_retry(element.id() as string),
    current_editor_canvas: () => ({
      getWrapper: (id: string) => document.querySelector(`[data-element="${CSS.escape(id)}"]`),
    }),
  };
  return { is_edit_mode: () => true, design_tab };
}

/**
 * Stands in for the editor: draws a page, a view of the phone or a reusable element, as its canvas and
 * thumbnails do.
 */
export function open_canvas(app_data: AppData, mode: InstanceMode, view: string | null): void {
  setup();
  let instance: WebElementInstance | undefined;
  load_app(
    app_data,
    editor_of(() => instance),
  );
  const name = or_throw().location.get_underlying_page();
  const found = view
    ? [appquery.page(view), appquery.custom_definition(view)]
    : [appquery.get_page_by_name(name)];
  const root = found.find((one) => one?.exists());
  if (!root) throw new Error(`The app has no "${view ?? name}"`);
  const drawn = make_instance(root, mode);
  instance = drawn;
  render(() => <Canvas instance={drawn} />, document.body);
}

export function make_instance(root: GenericElement, mode: InstanceMode): WebElementInstance {
  const instance = new WebElementInstance(root, mode);
  instance.split_namespace();
  instance.register();
  instance.create_draw_signals();
  instance.start_draw_tree();
  return instance;
}

export const Canvas = (props: { instance: WebElementInstance }) => (
  <EditorContext.Provider value={context}>
    <RenderElement instance={props.instance} />
  </EditorContext.Provider>
);
