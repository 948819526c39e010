/** @jsxImportSource solid-js */
/** The page of the comparison as somebody would write it in Solid. */
import { For } from 'solid-js';
import { render } from 'solid-js/web';

const placed = {
  'align-self': 'flex-start',
  'min-width': '0px',
  'min-height': '0px',
  margin: '0px',
  width: 'calc(100% - 0px)',
  'flex-grow': 0,
  'flex-shrink': 0,
  height: 'max-content',
};

const card = {
  'background-color': '#FFFDFB',
  'border-width': '1px',
  'border-style': 'solid',
  'border-color': '#8F7085',
  'border-radius': '8px',
  'padding-top': '4px',
  'padding-right': '4px',
  'padding-bottom': '4px',
  'padding-left': '4px',
};
const words = {
  'font-family': '"Lato"',
  'font-weight': '700',
  'font-size': '16px',
  color: '#33192B',
  'text-align': 'left' as const,
};

const Group = (props: { order: number }) => (
  <div
    class={`kestro-element Group group${props.order} kestro-r-container flex column`}
    style={{ 'justify-content': 'flex-start', order: props.order, ...card, ...placed }}
  >
    <div
      class={`kestro-element Text text${props.order}`}
      style={{ 'white-space': 'pre-wrap', order: 0, ...words, ...placed }}
    >
      Text {props.order}
    </div>
  </div>
);

const Page = (props: { count: number }) => (
  <div
    class="kestro-element Page index kestro-r-container flex column"
    style={{ 'justify-content': 'flex-start' }}
  >
    <For each={Array.from({ length: props.count }, (_, order) => order)}>
      {(order) => <Group order={order} />}
    </For>
  </div>
);

/** Gives what removes it. */
const draw_by_hand = (count: number) => render(() => <Page count={count} />, document.body);
Object.assign(globalThis, { draw_by_hand });
