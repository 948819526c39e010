/** @jsxImportSource solid-js */
import { createEffect, type JSX, Show, useContext } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { appquery } from '@/lang/appquery';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { isTableDirectionHorizontal } from '../../shared/tables';
import { createWatcher, onAfterMount } from '../autorun_hooks';
import { EditorContext, FIRST_DIVIDER } from '../EditorContext';
import type { TableState } from './table_state';

/* What the editor's canvas shows in and around a table, so that its author can change its axes. */

interface Properties {
  instance: WebElementInstance;
  table: TableState;
}

/** Names the axes while the author works on the table. */
export function IndexMarkers({ instance, table }: Properties): JSX.Element {
  const { state, tableIndexMarkers } = useContext(EditorContext) ?? {};
  const id = instance.element_id();
  const { main, cells, sorted_cross } = table.own;
  const is_worked_on = () =>
    !!state?.hoverState[id]?.hovered ||
    !!state?.descendantSelected[id] ||
    !!state?.elements[id]?.descendantDraggedOver();
  return (
    <Show when={tableIndexMarkers && is_worked_on()}>
      <Dynamic
        component={tableIndexMarkers}
        mainAxesSizes={main.sizes()}
        mainAxesCells={cells()}
        sortedMainAxes={main.sorted()}
        sortedCrossAxes={sorted_cross()}
        tableInstance={instance}
      />
    </Show>
  );
}

export function FirstDivider({ instance: { element } }: Pick<Properties, 'instance'>): JSX.Element {
  const { tableMainAxisDividers } = useContext(EditorContext) ?? {};
  const across = isTableDirectionHorizontal(element) ? 'width' : 'height';
  return (
    tableMainAxisDividers && (
      <Dynamic
        component={tableMainAxisDividers}
        id={FIRST_DIVIDER}
        tableElement={element}
        placementStyling={{ position: 'absolute', left: '0px', top: '0px', [across]: '100%' }}
      />
    )
  );
}

/** Pixels around the edge of an axis in which a divider is offered, and before the table. */
const NEAR = 10;
const BEFORE = 40;

/** Offers a new axis beside the one whose end the pointer is near. */
export function DividersAtPointer({ instance, table }: Properties): JSX.Element {
  const { state } = useContext(EditorContext) ?? {};
  const is_horizontal = table.direction === 'horizontal';
  const { main, is_dragged } = table.own;

  const follow = ({ clientX, clientY }: MouseEvent) => {
    if (is_dragged()) return;
    const around = instance.drawn_node?.[0]?.getBoundingClientRect();
    const is_selected = !!state?.descendantSelected[instance.element_id()];
    for (const { id } of main.sorted()) {
      const axis = state?.elements[id]?.instance as WebElementInstance | undefined;
      const box = axis?.drawn_node?.[0]?.getBoundingClientRect();
      if (!box || !around) return;
      const is_near = is_horizontal
        ? clientX > around.left - BEFORE && Math.abs(clientY - box.bottom) < NEAR
        : clientY > around.top - BEFORE && Math.abs(clientX - box.right) < NEAR;
      table.setShouldShowDivider({ [id]: { show: is_selected && is_near, type: 'AddDivider' } });
    }
  };
  onAfterMount(() => {
    const node = instance.drawn_node?.[0];
    node?.addEventListener('mousemove', follow);
    return () => node?.removeEventListener('mousemove', follow);
  });

  // Its author changes how an axis is sized, which no cell need hear of.
  const fits = createWatcher(() =>
    main
      .sorted()
      .map(({ id }) =>
        appquery.element(id)?.get_static_property(is_horizontal ? 'fit_height' : 'fit_width'),
      ),
  );
  createEffect(() => {
    main.axes();
    fits();
    main.remeasure();
  });
  return undefined;
}
