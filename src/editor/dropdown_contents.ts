import type { Choices, DropdownItem } from '@/lang/contracts/fields';
import type { AuthorValue } from '@/lang/contracts/values';
import { create_sort_function } from '@/u/shared/compare';

/** Told whether something new was made, and what. */
export type CreationCallback = (is_made: boolean, value?: AuthorValue) => void;

/** An entry with which the author makes a new choice. */
export interface NewOptionAccelerator {
  display: string;
  /** The dropdown closes when the entry is chosen. */
  hide_dropdown?: boolean;
  documentation_id?: string;
  onClick(callback: CreationCallback): void;
}

interface ContentsOptions {
  /** Whether the names of the sections stand above them. */
  show_sections?: boolean;
  /** The text for a stored value that may not be among the choices. */
  get_display_for_literal?(value: AuthorValue): string | null | undefined;
  new_option_accelerator?: NewOptionAccelerator;
  /** Whether a stored value may stay; without it, the choices alone may. */
  is_legal?(value: AuthorValue): boolean;
}

type Sections = Record<string, DropdownItem[]>;

export const sort_by_display = create_sort_function((item: DropdownItem) => item.display);

/** The choices of one dropdown, worked out each time that somebody reads them. */
export class DropdownContents implements Choices {
  /** By name, in the order in which they appear. Contents without sections have one, called "". */
  readonly sections: () => Sections;
  readonly options: ContentsOptions;

  private constructor(sections: () => Sections, options: ContentsOptions) {
    this.sections = sections;
    this.options = options;
  }
  static no_sections(list: () => DropdownItem[], options: ContentsOptions = {}): DropdownContents {
    return new DropdownContents(() => ({ '': list() }), options);
  }
  static multi_section(list: () => Sections, options: ContentsOptions = {}): DropdownContents {
    return new DropdownContents(list, options);
  }

  filter(keeps: (item: DropdownItem) => boolean): DropdownContents {
    return this.changed((items) => items.filter(keeps));
  }
  /** Within each section. */
  sort(comparison: (a: DropdownItem, b: DropdownItem) => number): DropdownContents {
    return this.changed((items) => items.toSorted(comparison));
  }
  with_options(options: ContentsOptions): DropdownContents {
    return new DropdownContents(this.sections, { ...this.options, ...options });
  }

  find(test: (item: DropdownItem) => boolean): DropdownItem | undefined {
    return Object.values(this.sections()).flat().find(test);
  }
  contains(value: AuthorValue): boolean {
    return !!this.find((item) => item.value === value);
  }
  get_display(value: AuthorValue): string | null | undefined {
    const item = this.find((one) => one.value === value);
    return item ? item.display : this.options.get_display_for_literal?.(value);
  }

  private changed(change: (items: DropdownItem[]) => DropdownItem[]): DropdownContents {
    const sections = () =>
      Object.fromEntries(
        Object.entries(this.sections()).map(([name, items]) => [name, change(items)]),
      );
    return new DropdownContents(sections, this.options);
  }
}
