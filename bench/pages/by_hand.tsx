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

const Group = (props: { order: number }) => (
  <div
    class={`kestro-element Group group${props.order} kestro-r-container flex column`}
    style={{ 'justify-content': 'flex-start', order: props.order, ...placed }}
  >
    <div
      class={`kestro-element Text text${props.order}`}
      style={{ 'white-space': 'pre-wrap', order: 0, ...placed }}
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
