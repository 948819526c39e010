/** @jsxImportSource solid-js */
import { type JSX, splitProps } from 'solid-js';
import { render } from 'solid-js/web';
import {
  EditorContext,
  type EditorContextValue,
  type WrapperProps,
} from '@/core/core_elements/components/EditorContext';
import { RenderElement } from '@/core/core_elements/components/RenderElement';
import type { InstanceMode } from '@/core/element_instance';
import { appquery } from '@/lang/appquery';
import { or_throw } from '@/lib';
import type { AppData } from '@/mobile/app_data';
import { load_app, setup } from '@/web/index';
import { WebElementInstance } from '@/web/instance/WebElementInstance';

/** Around each element, so that the editor can find it, mark it and move it. */
function Wrapper(props: WrapperProps): JSX.Element {
  const [own, box] = splitProps(props, ['instance']);
  return <div data-element={own.instance.element_id()} {...box} />;
}

const context: EditorContextValue = { wrapper: Wrapper };

/** What the runtime asks of the editor around it. */
const editor = { is_edit_mode: () => true, design_tab: { responsive_mode_box: () => undefined } };

/** Stands in for the editor: draws a page, or a view of the phone, as its canvas and thumbnails do. */
export function open_canvas(app_data: AppData, mode: InstanceMode, view: string | null): void {
  setup();
  load_app(app_data, editor);
  const name = or_throw().location.get_underlying_page();
  const root = view ? appquery.page(view) : appquery.get_page_by_name(name);
  if (!root?.exists()) throw new Error(`The app has no "${view ?? name}"`);
  const instance = new WebElementInstance(root, mode);
  instance.split_namespace();
  instance.register();
  instance.create_draw_signals();
  instance.start_draw_tree();
  render(
    () => (
      <EditorContext.Provider value={context}>
        <RenderElement instance={instance} />
      </EditorContext.Provider>
    ),
    document.body,
  );
}
