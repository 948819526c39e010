/** @jsxImportSource solid-js */
import { createMemo, For, type JSX, onMount, Show } from 'solid-js';
import { createWatcher } from '@/core/core_elements/components/autorun_hooks';
import { RenderElement } from '@/core/core_elements/components/RenderElement';
import { make_cell } from '@/core/core_elements/shared/cells';
import { getPageTabBar } from '@/core/core_elements/shared/tab_bar_utils';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { Page } from '@/lang/elements/Page';
import { WebElementInstance } from '@/web/instance/WebElementInstance';

/*
 * What the canvas repeats: the author works on the first, and those behind it only look like it. No list
 * is read for that.
 */

const COPIES = 3;

/** Whoever draws an element that its own list doesn't draw has it begin. */
export function Drawn(props: { instance: WebElementInstance }): JSX.Element {
  props.instance.create_draw_signals();
  props.instance.start_draw_tree();
  return <RenderElement instance={props.instance} />;
}

/** Shows the same element again. Nobody finds it by its id, or can select it. */
function Copy(props: { of: WebElementInstance }): JSX.Element {
  const { of } = props;
  const copy = new WebElementInstance(of.element, 'thumbnail');
  copy.register(of.parent());
  return <Drawn instance={copy} />;
}

const Copies = (props: { of: WebElementInstance; between?: () => JSX.Element }) => (
  <For each={Array(COPIES).fill(0)}>
    {() => (
      <>
        {props.between?.()}
        {props.between ? (
          <div>
            <Copy of={props.of} />
          </div>
        ) : (
          <Copy of={props.of} />
        )}
      </>
    )}
  </For>
);

const REPEATED = new Set(['VerticalListItem', 'HorizontalListItem', 'SectionHeader']);

interface ListProps {
  order?: number;
  toCopyInstance?: WebElementInstance;
  toCopyHeaderInstance?: WebElementInstance;
  separatorStyle?: JSX.CSSProperties;
  itemGap: string;
  isHorizontal?: boolean;
}

export function RepeatedList(props: ListProps): JSX.Element {
  const place = (): JSX.CSSProperties => ({
    display: 'flex',
    'flex-direction': props.isHorizontal ? 'row' : 'column',
    gap: props.itemGap,
    width: '100%',
    order: props.order,
  });
  /** Above and below the entries: the orders say where. */
  const others = () =>
    (props.toCopyInstance?.parent() as WebElementInstance | undefined)?.children.filter(
      ({ element }) => !REPEATED.has(element.type()),
    );
  const line = () => props.separatorStyle && <div style={props.separatorStyle} />;
  // Each in a box of its own: their orders are those among the other elements of the list.
  return (
    <>
      <For each={others()}>{(instance) => <Drawn instance={instance} />}</For>
      <div class="repeated" style={place()}>
        {props.toCopyHeaderInstance && (
          <div>
            <Drawn instance={props.toCopyHeaderInstance} />
          </div>
        )}
        {props.toCopyInstance && (
          <>
            <div>
              <Drawn instance={props.toCopyInstance} />
            </div>
            <Copies of={props.toCopyInstance} between={line} />
          </>
        )}
      </div>
    </>
  );
}

interface GridProps {
  instance: WebElementInstance;
  cellSizing?: JSX.CSSProperties;
}

/** The cells of a phone's grid are its children; those of a web page come from its list. */
export function RepeatedCells(props: GridProps): JSX.Element {
  const { instance } = props;
  const cell = createMemo(() => {
    const [known] = instance.children;
    if (known) return known;
    const made = make_cell(instance, 0) as WebElementInstance;
    made.register(instance);
    return made;
  });
  return (
    <>
      <Drawn instance={cell()} />
      <Copies of={cell()} />
    </>
  );
}

interface RowProps extends GridProps {
  setNumDummies(count: number): void;
}

/** Below the row of a table that repeats. */
export function RepeatedRows(props: RowProps): JSX.Element {
  onMount(() => props.setNumDummies(COPIES));
  return (
    <For each={Array(COPIES).fill(0)}>
      {() => (
        <div class="kestro-cross-axis" style={props.cellSizing}>
          <For each={props.instance.children}>{(cell) => <Copy of={cell} />}</For>
        </div>
      )}
    </For>
  );
}

/** The tab bar that all views share lies over the lower end of this one. */
export function FixedElements(props: { instance: WebElementInstance }): JSX.Element {
  const { element, mode } = props.instance;
  // The editor may have it a moment later than the page.
  const bar = createWatcher(() => getPageTabBar(element));
  return (
    <Show when={bar()} keyed>
      {(bar) => {
        const instance = new WebElementInstance(bar, mode);
        instance.register(props.instance);
        return <Drawn instance={instance} />;
      }}
    </Show>
  );
}

export const PageOfWebView = (props: { page?: Page | GenericElement }): JSX.Element => (
  <div class="page-of-web-view">{props.page?.get_name() ?? 'No such page'}</div>
);

/** Behind the entry on the phone, and beside it here. */
export const SwipedAside = (props: { side: string; children?: JSX.Element }): JSX.Element => (
  <div class={`swiped-${props.side}`} style={{ display: 'flex', height: '48px' }}>
    {props.children}
  </div>
);
