/** Begins the text of every reference to a thing, and of every text that stands for a value. */
export const HYDRATE_STRING = '1348695171700984260__LOOKUP__';

/** The class name under which an element instance becomes a text. */
export const ELEMENT_INSTANCE_DEHYDRATE = 'ElementInstance';

/** Begins the frozen-state key of an element's data. */
export const ESTATE_PREFIX = 'ElementState:';

/** The member that marks a value as not valid. */
export const NV_MARKER = 'not_valid_1431708660335x963720156345516400';

/** Stands for a null result, so that null can be told from a missing one: compare by identity. */
export const NULL_VALUE_TO_REGISTER: Readonly<Record<string, never>> = Object.freeze({});

/** When a property is evaluated: at once, by a function that is handed over, or not at all. */
export const EVAL_TYPE = { value: 'VALUE', thunk: 'THUNK', skip: 'SKIP' } as const;
