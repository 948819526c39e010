/** A container's layout in which its children keep the place that the author gave them. */
export const FIXED_LAYOUT = 'fixed';

/** The layout in which a dimension lies across the direction of the children. */
export const DIMENSION_TO_CROSS_AXIS = { width: 'column', height: 'row' } as const;

/** Layouts of special containers, by the one whose rules they follow. */
const acts_as = new Map([['app_bar', 'row']]);

export const get_functional_layout = (layout: string) => acts_as.get(layout) ?? layout;
