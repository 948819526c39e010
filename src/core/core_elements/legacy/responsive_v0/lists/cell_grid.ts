import {
  _get_separator_width,
  get_external_border_height,
  get_external_border_width,
} from '@/core/core_elements/shared/repeating_groups';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import { is_rtl } from '@/languages';
import { or_throw } from '@/lib';
import { Box } from '@/u/shared/async/autorun';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';

export type LayoutStyle =
  | 'infinite_scroll'
  | 'horizontal_scroll'
  | 'show_all'
  | 'vertical_extendable'
  /** So many cells, and pages of them. */
  | 'limit_items';

/** A list chooses its columns by the width that it is given. */
type ListInstance = WebElementInstance & { columns?: number };

export const layout_style = (instance: WebElementInstance): LayoutStyle =>
  instance.element.get_static_property('layout_style');

const to_tenth = (pixels: number): number => Math.floor(pixels * 10) / 10;

let scrollbar_width: number | undefined;

/** Nothing where scrollbars lie over the content. */
function measure_scrollbar(): number {
  if (scrollbar_width !== undefined) return scrollbar_width;
  const box = Object.assign(document.createElement('div'), { className: 'div-for-scrollbar' });
  box.style.overflowY = 'scroll';
  document.body.append(box);
  scrollbar_width = Math.max(box.offsetWidth - box.clientWidth, 0);
  box.remove();
  return scrollbar_width;
}

/** What all cells of a list have in common, worked out once for all of them. */
interface Look {
  side: 'left' | 'right';
  zindex: string;
  separator: number;
  line: string;
  width: number;
  height: number;
}

/** Where the cells of a list stand, counted from 1, and how large they are. */
export class CellGrid {
  readonly instance: ListInstance;
  readonly style: LayoutStyle;
  /** Of the list, where it follows the page. */
  given_width: number | undefined = undefined;
  /** Reactive: its border may come and go by a condition. */
  private readonly shown = {
    get_static_property: (name: string) => evaluate_property(this.instance, name),
  };
  private readonly chosen_columns = Box<number | undefined>(undefined);

  constructor(instance: ListInstance) {
    this.instance = instance;
    this.style = layout_style(instance);
  }

  get is_row(): boolean {
    return this.style === 'horizontal_scroll';
  }
  get columns(): number {
    const { instance } = this;
    return Math.max(instance.columns ?? instance.element.get_static_property('columns') ?? 1, 1);
  }
  get rows(): number {
    return this.is_row ? 1 : (this.instance.element.get_static_property('rows') ?? 1);
  }
  /** For a list whose width has room for so many. */
  choose_columns(count: number): void {
    this.instance.columns = count;
    this.chosen_columns.set(count);
  }
  /** Reactive: the places of a list that has pages. */
  page_size(): number {
    return this.rows * (this.chosen_columns.get() ?? this.columns);
  }
  row_of(number: number): number {
    return this.is_row ? 1 : Math.floor((number - 1) / this.columns) + 1;
  }
  private column_of(number: number): number {
    return this.is_row ? number : ((number - 1) % this.columns) + 1;
  }

  /** The editor draws lines where the author has none. */
  private get is_outlined(): boolean {
    const { instance } = this;
    if (!instance.edit_mode() || !instance.state('show_borders')) return false;
    const { element } = instance;
    return (
      element.get_static_property('separator_width') === 0 ||
      element.get_static_property('separator_style') === 'none'
    );
  }
  separator_width(): number {
    return this.is_outlined ? 1 : _get_separator_width(this.instance.element);
  }
  border_height(): number {
    return get_external_border_height(this.shown);
  }
  /** Of one cell, if there were so many beside each other in the list's width. */
  share(width: number, columns: number): number {
    const lines = this.separator_width() * (columns - 1);
    return (width - get_external_border_width(this.shown) - lines) / columns;
  }
  cell_width(): number {
    const width = this.given_width ?? this.instance.element.get_width();
    return to_tenth(this.share(width, this.columns));
  }
  cell_height(): number {
    const lines = this.separator_width() * (this.rows - 1);
    const height = this.instance.element.get_height();
    return to_tenth((height - this.border_height() - lines) / this.rows);
  }

  look(): Look {
    const { element } = this.instance;
    const read = (name: string) => element.get_static_property(`separator_${name}`);
    const separator = this.separator_width();
    const [style, color] = this.is_outlined ? ['solid', '#CCCCCC'] : [read('style'), read('color')];
    return {
      side: is_rtl(or_throw().app_language()) ? 'right' : 'left',
      zindex: `${element.get_zindex() ?? ''}`,
      separator,
      line: separator ? `${separator}px ${style} ${color}` : 'none',
      width: this.cell_width(),
      height: this.cell_height(),
    };
  }

  /** Places the cell, or what stands in its place. Gives the width that is left for its content. */
  place(node: HTMLElement, number: number, look: Look): number {
    const { side, separator, line } = look;
    const is_below = !this.is_row && this.row_of(number) > 1;
    const is_beside = this.column_of(number) > 1;
    const is_last = !this.is_row && this.columns > 1 && this.column_of(number) === this.columns;
    const has_scrollbar = this.style === 'infinite_scroll';
    const width = look.width - (is_last ? (has_scrollbar ? measure_scrollbar() : 0) + 1 : 0);
    Object.assign(node.style, {
      float: side,
      // Blank places are less high than the cells beside them may be.
      clear: is_below && !is_beside ? side : 'none',
      position: 'relative',
      boxSizing: 'border-box',
      zIndex: look.zindex,
      height: `${look.height + (is_below ? separator : 0)}px`,
      width: `${width + (is_beside ? separator : 0)}px`,
      borderTop: is_below ? line : 'none',
      [side === 'left' ? 'borderLeft' : 'borderRight']: is_beside ? line : 'none',
    });
    return width;
  }
}
