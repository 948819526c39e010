/** @jsxImportSource solid-js */
/** A name that is asked for, and what is made with it. */
export function NewThing(props: { kind: string; create(name: string): void }) {
  const create = () => {
    const name = window.prompt(`${props.kind}: its name`);
    if (name) props.create(name);
  };
  return (
    <button type="button" onClick={create}>
      {props.kind}
    </button>
  );
}
