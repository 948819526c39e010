/**
 * The strips of the main axes lie behind the cells, where no pointer reaches them. Tells them what they
 * would have heard.
 */
export function follow_hovered_axes(table: HTMLElement): void {
  let under_pointer: readonly Element[] = [];
  const tell = (axes: readonly Element[], event: string) => {
    for (const axis of axes) axis.dispatchEvent(new MouseEvent(event));
  };
  const update = (now: readonly Element[]) => {
    const before = under_pointer;
    under_pointer = now;
    tell(
      before.filter((axis) => !now.includes(axis)),
      'mouseleave',
    );
    tell(
      now.filter((axis) => !before.includes(axis)),
      'mouseenter',
    );
  };
  table.addEventListener('mousemove', ({ clientX, clientY }) =>
    update(
      document
        .elementsFromPoint(clientX, clientY)
        .filter((node) => node.classList.contains('TableMainAxis')),
    ),
  );
  table.addEventListener('mouseleave', () => update([]));
}
