import { FIXED_LAYOUT } from '@/constants/layouts';
import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import * as element_props from '@/lang/evaluation/element_props';
import { owner_error } from '@/logger';

/** The names of the properties that are being evaluated for plugin code. */
export type RecursionChecker = Record<string, true>;

const px = (size: number | null | undefined) => (size == null ? undefined : `${size}px`);

interface Computed {
  /** On pages of the older layout. */
  legacy(instance: ElementInstance): unknown;
  /** Within a container that places its children by hand. */
  fixed?(instance: ElementInstance): unknown;
  otherwise(instance: ElementInstance): unknown;
}

/** What the layout makes of a property, in place of what is stored. */
const computed: ReadonlyMap<string, Computed> = new Map([
  [
    'min_width_css',
    {
      legacy: ({ element }) => px(element.get_min_width()),
      fixed: ({ element }) => px(element.get_width()),
      otherwise: element_props.min_width_css,
    },
  ],
  [
    'max_width_css',
    {
      legacy: ({ element }) => px(element.get_max_width()),
      fixed: ({ element }) => px(element.get_width()),
      otherwise: element_props.max_width_css,
    },
  ],
  ['fit_width', { legacy: () => false, otherwise: element_props.is_fitting_width }],
  [
    'min_height_css',
    {
      legacy: () => '0px',
      fixed: ({ element }) => px(element.get_height()),
      otherwise: element_props.min_height_css,
    },
  ],
  [
    'max_height_css',
    {
      legacy: () => undefined,
      fixed: ({ element }) => px(element.get_height()),
      otherwise: element_props.max_height_css,
    },
  ],
  ['fit_height', { legacy: () => true, otherwise: element_props.is_fitting_height }],
  ['font_face', { legacy: element_props.get_font_face, otherwise: element_props.get_font_face }],
] satisfies Array<[string, Computed]>);

function read(instance: ElementInstance, name: string): AuthorValue {
  const { element } = instance;
  const way = computed.get(name);
  if (!way) return evaluate_property(instance, name);
  const is_legacy = !element.is_responsive_v1();
  const is_fixed = element.parent()?.container_layout() === FIXED_LAYOUT;
  const compute = is_legacy ? way.legacy : (is_fixed && way.fixed) || way.otherwise;
  return compute(instance) ?? evaluate_property(instance, name);
}

/** Null for a property that is read to find out its own value, which a checker tells. */
export function evaluate_for_code(
  instance: ElementInstance,
  name: string,
  checker?: RecursionChecker | false,
): AuthorValue {
  if (!checker) return read(instance, name);
  if (Object.hasOwn(checker, name)) {
    owner_error('Property contains circular reference to this element', {
      element_instance: instance,
      prop_name: name,
    });
    return null;
  }
  checker[name] = true;
  try {
    return read(instance, name);
  } finally {
    delete checker[name];
  }
}
