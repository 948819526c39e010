/** @jsxImportSource solid-js */
export function Choice(props: { name: string; isChosen: boolean; choose(): void; id?: string }) {
  // The choice itself is kept by the caller: a press only calls `choose`, and `isChosen` follows
  // from there.
  return (
    <button
      type="button"
      data-id={props.id}
      aria-pressed={props.isChosen}
      onClick={() => props.choose()}
    >
      {props.name}
    </button>
  );
}
