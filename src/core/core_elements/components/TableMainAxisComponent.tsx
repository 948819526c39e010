/** @jsxImportSource solid-js */
import { type JSX, onCleanup, useContext } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { UnexpectedError } from '@/u/shared/errors';
import { isTableDirectionHorizontal, MAIN_AXIS_ZINDEX, TableContext } from '../shared/tables';
import { createWatcher } from './autorun_hooks';
import { createElement, type ElementProps } from './createElement';
import { EditorContext } from './EditorContext';
import { ComponentProperty } from './properties';
import { basicStyling } from './styling';
import type { MainAxis } from './table/main_axes';
import { NoWrapper } from './table/NoWrapper';

type Properties = ElementProps & Pick<MainAxis, 'minLength' | 'maxLength' | 'mode' | 'index'>;

/** A column of a table: a strip behind the cells that belong to it. */
function TableMainAxisComponent(props: Properties): JSX.Element {
  const { instance } = props;
  const id = instance.element_id();
  const table = useContext(TableContext);
  // The axis gets its placement from the table around it, so it can't be drawn without one.
  if (!table) throw new UnexpectedError('Table Component outside of a Table', { axisId: id });
  // The watcher starts only after mounting, so the axis counts as visible until the first answer
  // comes.
  const is_visible = createWatcher(() => instance.is_visible_me(), { fallback: true });
  // Getters, not values: the table reads the current index, lengths, mode and visibility each
  // time, where copies would stay as they were at registration. What comes back is a function that
  // gives this axis its placement styles.
  const placement = table.registerMainAxis(id, {
    get index() {
      return props.index;
    },
    get minLength() {
      return props.minLength;
    },
    get maxLength() {
      return props.maxLength;
    },
    get mode() {
      return props.mode;
    },
    get visible() {
      return is_visible();
    },
  });
  // Must use the id given at registration, or the table would go on counting an axis that is gone.
  onCleanup(() => table.deregisterMainAxis(id));

  // The table's placement is spread last, so it wins over the defaults above it. Calling this
  // inside the markup makes the strip follow each change of placement or visibility.
  const strip = (): JSX.CSSProperties => ({
    'z-index': MAIN_AXIS_ZINDEX,
    position: 'absolute',
    display: is_visible() ? '' : 'none',
    ...placement(),
  });
  // In the editor the wrapper carries the strip's position and the node keeps only its own style.
  // Elsewhere the node is positioned itself, and the strip overrides its own style.
  const style = () => (instance.edit_mode() ? props.style : { ...props.style, ...strip() });
  const Wrapper = props.wrapper ?? NoWrapper;
  // The empty object lets the destructuring work where there is no editor, and then no dividers
  // are drawn.
  const { tableMainAxisDividers } = useContext(EditorContext) ?? {};
  return (
    <>
      <Wrapper style={strip()}>
        <div id={props.id} ref={props.ref} style={style()} classList={props.classList} />
      </Wrapper>
      {tableMainAxisDividers && (
        <Dynamic
          component={tableMainAxisDividers}
          tableElement={instance.parent()?.element}
          id={id}
          placementStyling={strip()}
          elementInstance={instance}
        />
      )}
    </>
  );
}

export default createElement(TableMainAxisComponent, undefined, (element) => {
  // The parent's direction decides which settings count: in a horizontal table an axis is limited
  // by min_height_css and max_height_css, otherwise by the width settings.
  const dimension = isTableDirectionHorizontal(element.parent()) ? 'height' : 'width';
  return {
    properties: {
      minLength: new ComponentProperty(
        (instance) => evaluate_property(instance, `min_${dimension}_css`),
        { fallback: '0px' },
      ),
      maxLength: new ComponentProperty(
        (instance) => evaluate_property(instance, `max_${dimension}_css`),
        { fallback: null },
      ),
      mode: new ComponentProperty<MainAxis['mode']>(
        (instance) => {
          // The single setting is asked first, so an axis with both single_width and fit_width is
          // 'fixed'. With neither it is 'stretch'.
          if (instance.get_static_property(`single_${dimension}`)) return 'fixed';
          return instance.get_static_property(`fit_${dimension}`) ? 'fit' : 'stretch';
        },
        { fallback: 'fixed', noWaitVisible: true },
      ),
      index: new ComponentProperty((instance) => evaluate_property(instance, 'axis_index'), {
        fallback: 0,
        noWaitVisible: true,
      }),
    },
    styles: basicStyling(element),
  };
});
