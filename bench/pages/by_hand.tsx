/** @jsxImportSource solid-js */
/** The page of the comparison as somebody would write it in Solid. */
import { createSignal, For } from 'solid-js';
import { Dynamic, render } from 'solid-js/web';

/**
 * Size and position shared by the elements here: full width, as high as the content, and neither
 * growing nor shrinking.
 */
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
/**
 * The inner quotes of the font name belong to the CSS value. "as const" keeps 'left' from widening
 * to string, which the style attribute's type would refuse.
 */
const words = {
  'font-family': '"Lato"',
  'font-weight': '700',
  'font-size': '16px',
  color: '#33192B',
  'text-align': 'left' as const,
};

/**
 * The second text-align must come after the spread to replace the left alignment of words.
 */
const button = {
  ...words,
  'text-align': 'center' as const,
  'border-radius': '3px',
  'background-color': '#7F95EB',
  'flex-direction': 'row' as const,
  gap: '8px',
  'align-items': 'center',
  'justify-content': 'center',
};
const icon = {
  width: '24px',
  height: '24px',
  color: 'var(--color_primary_contrast_default)',
  'flex-shrink': 0,
  'font-size': '0px',
};
const label = {
  'min-width': '0px',
  'overflow-wrap': 'break-word' as const,
  'text-align': 'center' as const,
};

interface Properties {
  order: number;
}

/**
 * place sets the position apart from the number shown: the text in group 7 reads "Text 7" but has
 * order 0. It needs ??, since || would take that 0 for a missing place. Props are read through the
 * object because destructuring them would lose Solid's tracking.
 */
const Text = (props: Properties & { place?: number }) => (
  <div
    class={`kestro-element Text text${props.order}`}
    style={{
      'white-space': 'pre-wrap',
      overflow: 'visible',
      order: props.place ?? props.order,
      ...words,
      ...placed,
    }}
  >
    Text {props.order}
  </div>
);

const Button = (props: Properties) => (
  <button
    type="button"
    class={`kestro-element Button button${props.order} flex-aligned-button`}
    style={{ order: props.order, ...button, ...placed }}
  >
    <span class="icon-item" style={icon}>
      <svg data-icon-set="phosphor" viewBox="0 0 32 32" aria-hidden="true">
        <use width="32" height="32" href="/static/icon_libraries/phosphor-2.1.0-regular.svg#star" />
      </svg>
    </span>
    <span class="label-item" style={label}>
      Button {props.order}
    </span>
  </button>
);

const Group = (props: Properties) => (
  <div
    class={`kestro-element Group group${props.order} kestro-r-container flex column`}
    style={{ 'justify-content': 'flex-start', order: props.order, ...card, ...placed }}
  >
    <Text order={props.order} place={0} />
  </div>
);

/**
 * The keys are the names that callers pass to draw_by_hand as strings, so renaming one here means
 * changing the callers too.
 */
const kinds = { texts: Text, buttons: Button, groups: Group };
/** The last two are one list each. */
type Kind = keyof typeof kinds | 'choices' | 'things';

/**
 * Both list kinds give one select with count options, and the other kinds give count separate
 * elements. The quotes inside an option's value are part of it. The cast is needed because
 * TypeScript does not carry the check of props.kind into the callback.
 */
const Page = (props: { kind: Kind; count: number }) => {
  const orders = Array.from({ length: props.count }, (_, order) => order);
  return (
    <div
      class="kestro-element Page index kestro-r-container flex column"
      style={{ 'justify-content': 'flex-start' }}
    >
      {props.kind === 'choices' || props.kind === 'things' ? (
        <select class="kestro-element Dropdown" style={placed}>
          <For each={orders}>
            {(order) => (
              <option class="dropdown-choice" value={`"Choice ${order}"`}>
                Choice {order}
              </option>
            )}
          </For>
        </select>
      ) : (
        <For each={orders}>
          {(order) => <Dynamic component={kinds[props.kind as keyof typeof kinds]} order={order} />}
        </For>
      )}
    </div>
  );
};

/**
 * Keeps the weight, colour and alignment of words. The font and size replace its values only
 * because they follow the spread.
 */
const own_words = {
  ...words,
  'font-family': 'var(--font_default), system-ui',
  'font-size': '14px',
};

/** A list whose items have two texts each. */
const List = (props: { items: readonly string[] }) => (
  <div class="kestro-element RepeatingGroup list" style={{ display: 'grid', ...placed }}>
    <For each={props.items}>
      {(item) => (
        <div
          class="kestro-element group-item kestro-r-container flex column"
          style={{ 'min-height': '40px', 'justify-content': 'flex-start' }}
        >
          <For each={[0, 1]}>
            {(order) => (
              <div
                class="kestro-element Text"
                style={{ 'white-space': 'pre-wrap', order, ...own_words, ...placed }}
              >
                {item}
              </div>
            )}
          </For>
        </div>
      )}
    </For>
  </div>
);

/** Gives what shows other items. */
function draw_list_by_hand(): (items: readonly string[]) => void {
  // The page starts with an empty list. The setter is handed out as it is, and calling it with a
  // new array updates the rows, since items() is read inside the rendered JSX.
  const [items, show] = createSignal<readonly string[]>([]);
  render(() => <List items={items()} />, document.body);
  return show;
}

/** Gives what removes it. */
const draw_by_hand = (kind: Kind, count: number) =>
  render(() => <Page kind={kind} count={count} />, document.body);
// The script is built as a function that calls itself, so its names stay inside. Benchmarks call
// these two from strings run in the page and can reach them only as globals.
Object.assign(globalThis, { draw_by_hand, draw_list_by_hand });
