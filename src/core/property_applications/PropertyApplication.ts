import type { ElementInstance } from '@/core/element_instance';
import type { FieldRecord } from '@/lang/contracts/fields';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';

/** By field: what animates on a web page when the field has a transition. */
export type TransitionProperties = Record<string, string | string[]>;

interface ApplicationData {
  field_names: Record<string, FieldRecord>;
  /** What a new element of a type that lists the application stores. */
  properties_for_new?: Record<string, AuthorValue>;
  transition_properties?:
    | TransitionProperties
    | ((element: GenericElement) => TransitionProperties);
  /** A field has no transition on elements that fail its test. */
  transition_conditions?: Record<string, (element: GenericElement) => boolean>;
  /** On a web page it is applied once, without values. */
  apply_once?: boolean;
  /** Named styles carry none of its fields. */
  not_in_style?: boolean;
  /** Web components apply it to the drawn node itself. */
  no_solid_support?: boolean;
}

/** How one element type uses an application. */
interface Use {
  /** Fields that the type styles by itself. */
  left_alone?: readonly string[];
  /** Elements that fail it are left as they are. */
  condition?: (instance: ElementInstance) => boolean;
}

/** Fields that many element types share, with what is known of them as one group. */
export interface PropertyApplication extends ApplicationData, Use {
  readonly class_name: string;
  /** The properties whose values its styles depend on. */
  readonly uses_properties: readonly string[];
  /** On a web page: selects the nodes inside the element that are styled in its place. */
  readonly sel_fn?: string | null;
}

interface ApplicationClass {
  new (sel_fn?: string | null, use?: Use): PropertyApplication;
  readonly data: ApplicationData;
  readonly field_names: Record<string, FieldRecord>;
  readonly properties: readonly string[];
}

export function application(
  class_name: string,
  data: ApplicationData,
  properties: readonly string[] = Object.keys(data.field_names),
): ApplicationClass {
  class Application {
    static readonly data = data;
    static readonly field_names = data.field_names;
    static readonly properties = properties;

    constructor(sel_fn?: string | null, use?: Use) {
      Object.assign(this, sel_fn && { sel_fn }, use);
      const { left_alone } = use ?? {};
      if (!left_alone) return;
      const uses_properties = properties.filter((name) => !left_alone.includes(name));
      Object.assign(this, { uses_properties });
    }
  }
  // Most types take an application as it is, and there are many.
  Object.setPrototypeOf(Application.prototype, data);
  Object.assign(Application.prototype, { class_name, uses_properties: properties });
  return Application as ApplicationClass;
}
