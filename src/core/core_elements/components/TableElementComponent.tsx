/** @jsxImportSource solid-js */
import './TableElementComponent.css';
import { type JSX, useContext } from 'solid-js';
import type { ElementInstance } from '@/core/element_instance';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { isTableDirectionHorizontal, TableContext } from '../shared/tables';
import { createElement, type ElementProps } from './createElement';
import { EditorContext } from './EditorContext';
import { ComponentProperty, ComponentStyle } from './properties';
import { placedStyling } from './styling';
import { DividersAtPointer, FirstDivider, IndexMarkers } from './table/editor_parts';
import { follow_hovered_axes } from './table/hovered_axes';
import { create_table_state, type TableProperties } from './table/table_state';

/** Lays out its rows, and lets them find the columns that their cells belong to. */
function TableElementComponent(props: ElementProps & TableProperties): JSX.Element {
  const { instance } = props;
  const editor = useContext(EditorContext);
  // Outside the editor the context is absent, so the double negation passes a plain false.
  const table = create_table_state(props, !!editor?.tableIndexMarkers);
  // props.ref runs first: it makes this node the instance's canvas and sets up its hooks. The role
  // goes on every table, while hovered axes are followed only in a running app.
  const ref = (node: HTMLElement) => {
    props.ref(node);
    node.setAttribute('role', 'table');
    if (instance.run_mode()) follow_hovered_axes(node);
  };
  return (
    <TableContext.Provider value={table}>
      <div
        id={props.id}
        ref={ref}
        style={props.style}
        classList={{ ...props.classList, 'kestro-table': true }}
      >
        {editor && <IndexMarkers instance={instance} table={table} />}
        {instance.edit_mode() && <FirstDivider instance={instance} />}
        {instance.edit_mode() && <DividersAtPointer instance={instance} table={table} />}
        {props.children}
      </div>
    </TableContext.Provider>
  );
}

/**
 * Reads a setting as it stands on the element, without evaluating anything, unlike the paddings
 * below.
 */
const fixed = (name: string, fallback: unknown) =>
  new ComponentProperty((instance) => instance.get_static_property(name), { fallback });

/**
 * Makes three properties for one direction. With 'vertical', verticalSeparatorColor reads
 * vertical_separator_color, so the prefix must match both the setting names and the prop names.
 */
const separator_properties = (name: 'vertical' | 'horizontal') => {
  const line = (instance: ElementInstance, part: string) =>
    instance.get_static_property(`${name}_separator_${part}`);
  // The width depends on the style too: style 'none' with width 3 gives 0, so an undrawn line
  // takes no room, while 'solid' with 3 gives 3.
  return {
    [`${name}SeparatorStyle`]: fixed(`${name}_separator_style`, 'none'),
    [`${name}SeparatorColor`]: fixed(`${name}_separator_color`, 'black'),
    [`${name}SeparatorWidth`]: new ComponentProperty(
      (instance) => (line(instance, 'style') === 'none' ? 0 : line(instance, 'width')),
      { fallback: 0 },
    ),
  };
};

/**
 * Evaluated on the instance, so a padding may differ between instances and change later;
 * padding('left') evaluates padding_left.
 */
const padding = (side: string) =>
  new ComponentProperty((instance) => evaluate_property(instance, `padding_${side}`), {
    fallback: 0,
  });

/**
 * Later styles win, so flex-direction stands after the placed styling and overrides one set there.
 * It asks the same helper as the axes do, which keeps table and axes in agreement about the
 * direction.
 */
export default createElement(TableElementComponent, undefined, (element) => ({
  properties: {
    direction: fixed('table_direction', 'vertical'),
    ...separator_properties('vertical'),
    ...separator_properties('horizontal'),
    paddingLeft: padding('left'),
    paddingRight: padding('right'),
    paddingTop: padding('top'),
    paddingBottom: padding('bottom'),
  },
  styles: [
    ...placedStyling(element),
    new ComponentStyle(() => ({
      'flex-direction': isTableDirectionHorizontal(element) ? 'row' : 'column',
    })),
  ],
}));
