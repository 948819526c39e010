/** @jsxImportSource solid-js */
import './RepeatingGroupComponent.css';
import { type Component, type JSX, useContext } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { UnexpectedError } from '@/u/shared/errors';
import type { RepeatingGroupInstance } from '@/web/elements/repeating_group_layout';
import { cell_style, grid_style } from '@/web/elements/repeating_group_styles';
import { _get_separator_width } from '../shared/repeating_groups';
import { createElement, type ElementProps } from './createElement';
import { EditorContext } from './EditorContext';
import { ComponentProperty, ComponentStyle } from './properties';
import { RunRepeatingGroup } from './RunRepeatingGroup';
import { placedStyling } from './styling';
import { ThumbnailContext } from './ThumbnailContext';

/**
 * The selector of the cells, and the key under which their sizes come back in childStyles.
 */
const CELLS = '> .group-item';

interface Properties extends ElementProps {
  instance: RepeatingGroupInstance;
  separatorWidth: number;
  separatorColor: string;
  separatorStyle: string;
}

/** The items of a list: in a grid, or in a row that wraps. */
function RepeatingGroupComponent(props: Properties): JSX.Element {
  const { instance } = props;
  const { repeating_group_layout: layout } = instance;
  if (!layout) throw new UnexpectedError('Repeating group layout not found');
  // Outside run mode the group gets no scrolling from here.
  const scrolls = instance.run_mode()
    ? { overflow: 'auto', '-webkit-overflow-scrolling': 'auto' }
    : {};
  // A function, so that the style is put together anew when props.style changes. That comes last,
  // so an overflow of its own replaces the auto.
  const style = (): JSX.CSSProperties => Object.assign({}, scrolls, props.style);
  // biome-ignore lint/suspicious/noExplicitAny: what the editor draws has properties of its own.
  const implementation: Component<any> =
    useContext(EditorContext)?.repeatingGroupImplementation ??
    useContext(ThumbnailContext)?.repeatingGroupImplementation ??
    RunRepeatingGroup;
  // The editor's implementation goes before the one for thumbnails, and without either
  // RunRepeatingGroup draws the items. Whichever it is gets all the props, and the sizes of the
  // cells as cellSizing.
  return (
    <div
      id={props.id}
      ref={props.ref}
      style={style()}
      classList={{ ...props.classList, [layout.classes()]: true }}
    >
      <Dynamic component={implementation} {...props} cellSizing={props.childStyles[CELLS]}>
        {props.children}
      </Dynamic>
    </div>
  );
}

/**
 * The separators are properties and not styles, because the implementation needs them to work out
 * the lines of each cell. Their fallbacks, a width of 0 and the style none, mean no line. The
 * result of cell_style isn't set on the group's own node: it goes under the selector CELLS, from
 * where the component hands it on to the cells.
 */
export default createElement(RepeatingGroupComponent, undefined, (element) => ({
  properties: {
    separatorWidth: new ComponentProperty(() => _get_separator_width(element), { fallback: 0 }),
    separatorColor: new ComponentProperty(
      (instance) => instance.get_static_property('separator_color'),
      { fallback: '' },
    ),
    separatorStyle: new ComponentProperty(
      (instance) => instance.get_static_property('separator_style'),
      { fallback: 'none' },
    ),
  },
  styles: [
    new ComponentStyle(grid_style),
    new ComponentStyle(cell_style, { selector: CELLS, alwaysDynamic: true }),
    ...placedStyling(element),
  ],
}));
