/*
 * Ties an element to the mode in which it is shown, both fixed at construction.
 */
import type { GenericElement } from '@/lang/elements/GenericElement';

export type InstanceMode = 'run' | 'edit' | 'thumbnail' | 'responsive' | 'reusable_edit';

/** One element of a page or view while it is shown. */
export class ElementInstance {
  /**
   * The check rejects a value that InstanceMode lacks, but doesn't notice when a mode is left out.
   */
  static readonly modes = {
    RUN: 'run',
    EDIT: 'edit',
    THUMBNAIL: 'thumbnail',
    RESPONSIVE: 'responsive',
    REUSABLE_EDIT: 'reusable_edit',
  } as const satisfies Record<string, InstanceMode>;

  readonly element: GenericElement;
  readonly mode: InstanceMode;

  constructor(element: GenericElement, mode: InstanceMode) {
    this.element = element;
    this.mode = mode;
  }
}
