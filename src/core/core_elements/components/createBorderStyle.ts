import { type Accessor, createMemo, type JSX } from 'solid-js';
import { reading_sides } from './reading_sides';

/** The lines between a cell and its neighbours. */
export interface Separators {
  hasTopBorder?: boolean;
  /** Towards the cell before it: on the right where that is how people write. */
  hasLeftBorder?: boolean;
  hasBottomBorder?: boolean;
  hasRightBorder?: boolean;
  firstRow?: boolean;
  /** Pixels. */
  separatorWidth?: number;
  separatorColor?: string;
  separatorStyle?: string;
  /** Pulls the cell over the one before it, so that their lines don't add up. */
  includeMargin?: boolean;
}

type Side = 'top' | 'right' | 'bottom' | 'left';
type Style = Record<string, string | undefined>;

/** `has_margins` stands in where the separators don't say whether they pull the cell. */
export function createBorderStyle(
  props: Separators,
  has_margins = false,
): Accessor<JSX.CSSProperties> {
  // Lists draw thousands of cells, so nothing is made in vain.
  const draw = (style: Style, side: Side) => {
    style[`border-${side}-width`] = `${props.separatorWidth}px`;
    style[`border-${side}-color`] = props.separatorColor;
    style[`border-${side}-style`] = props.separatorStyle;
  };
  const draw_before = (style: Style, side: Side) => {
    draw(style, side);
    if (props.includeMargin ?? has_margins) style[`margin-${side}`] = `-${props.separatorWidth}px`;
  };
  return createMemo(() => {
    const style: Style = {};
    if (props.hasTopBorder) draw_before(style, 'top');
    if (props.hasLeftBorder) draw_before(style, reading_sides().start);
    if (props.hasBottomBorder) draw(style, 'bottom');
    if (props.hasRightBorder) draw(style, 'right');
    if (props.firstRow) style['padding-top'] = '0px';
    return style;
  });
}
