import type { ElementInstance } from '@/core/element_instance';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import { propagated_error } from '@/u/shared/errors';
import { follow } from './autorun_hooks';
import { apply_css_fallbacks, fixValue, type StyleRecord, toDashes } from './css_text';

type Getter<T> = () => T;
type Compute<T> = (instance: ElementInstance) => T | null | undefined;

interface PropertyOptions<T> {
  /** Stands in while the function gives nothing. */
  fallback?: T;
  alwaysDynamic?: boolean;
  /** A value that may change is not worked out ahead. */
  mayContainDynamic?: boolean;
  /** Followed from the start, not only once the element has been seen. */
  noWaitVisible?: boolean;
}

/** The values that a page rendered ahead has for an instance. */
interface Cached<T> {
  value?: T;
  isStatic: boolean;
}

/** Something that a component shows of its element. All instances of the element share it. */
export class ComponentProperty<T = AuthorValue> {
  readonly fn: Compute<T>;
  readonly fallback: T | undefined;
  readonly alwaysDynamic: boolean;
  readonly mayContainDynamic: boolean;
  readonly noWaitVisible: boolean;
  private known: { element: GenericElement; value: T | undefined } | undefined = undefined;

  constructor(fn: Compute<T>, options: PropertyOptions<T> = {}) {
    this.fn = fn;
    this.fallback = options.fallback;
    this.alwaysDynamic = !!options.alwaysDynamic;
    this.mayContainDynamic = !!options.mayContainDynamic;
    this.noWaitVisible = !!options.noWaitVisible;
  }

  /** For pages that are rendered ahead, by instances that note whether something dynamic was read. */
  computeCache(instance: ElementInstance & { dynamic_catcher?: boolean }): Cached<T> {
    instance.dynamic_catcher = false;
    try {
      const value = this.fn(instance) ?? undefined;
      const isStatic = !instance.dynamic_catcher && !this.alwaysDynamic;
      return isStatic || !this.mayContainDynamic ? { value, isStatic } : { isStatic };
    } catch (failure) {
      propagated_error('Error computing property', failure);
      return { isStatic: false };
    }
  }

  computeStaticClient(cached?: T): T | undefined {
    return cached ?? this.fallback;
  }

  /** The live value for one drawn instance, until its component goes. */
  createClientWatcher(
    instance: ElementInstance,
    cached: T | undefined,
    has_been_seen: Getter<boolean>,
  ): Getter<T | undefined> {
    const compute = () => this.fn(instance) ?? this.fallback;
    return this.follow(compute, cached ?? this.fallback, instance, has_been_seen);
  }

  /** What can't change while the app runs is worked out for the first instance of an element. */
  protected follow<V extends T | undefined>(
    compute: () => V,
    otherwise: V,
    instance: ElementInstance,
    has_been_seen: Getter<boolean>,
  ): Getter<V> {
    const may_begin = this.noWaitVisible ? undefined : has_been_seen;
    if (!instance.run_mode()) return follow(compute, otherwise, { may_begin });
    const { element } = instance;
    const { known } = this;
    if (known?.element === element) return () => known.value as V;
    const keep = (value: V) => {
      this.known = { element, value };
    };
    return follow(compute, otherwise, { may_begin, keep });
  }
}

interface StyleOptions
  extends Pick<PropertyOptions<StyleRecord>, 'alwaysDynamic' | 'noWaitVisible'> {
  /** The nodes below the element that are styled in its place; from the page's root with "@at-root". */
  selector?: string;
  /** No stylesheet made ahead has a share in it. */
  notInStylesheet?: boolean;
  /** Places the element within its parent. */
  outerPositioning?: boolean;
}

const is_empty = (value: unknown) => value == null || value === '';

/** A style of a component's node, by CSS property. */
export class ComponentStyle extends ComponentProperty<StyleRecord> {
  readonly selector: string | undefined;
  readonly notInStylesheet: boolean;
  readonly outerPositioning: boolean;

  constructor(fn: Compute<StyleRecord>, options: StyleOptions = {}) {
    super(fn, { ...options, fallback: {} });
    this.selector = options.selector;
    this.notInStylesheet = !!options.notInStylesheet;
    this.outerPositioning = !!options.outerPositioning;
  }

  /** A fixed style stands in the stylesheet, not in the node. */
  override computeStaticClient(): StyleRecord {
    return {};
  }

  override createClientWatcher(
    instance: ElementInstance,
    cached: StyleRecord | undefined,
    has_been_seen: Getter<boolean>,
  ): Getter<StyleRecord> {
    const compute = () => this.beside_stylesheet(written(this.fn(instance) ?? {}), cached);
    return this.follow(compute, {}, instance, has_been_seen);
  }

  /** Only what differs from the stylesheet goes into the node, and takes back what that says too much. */
  private beside_stylesheet(style: StyleRecord, cached?: StyleRecord): StyleRecord {
    if (!cached) return style;
    const result = { ...style };
    for (const [name, given] of Object.entries(cached)) {
      const value = result[name];
      if (is_empty(value)) {
        if (this.notInStylesheet) delete result[name];
        else result[name] = 'unset';
      } else if (
        !this.notInStylesheet &&
        [given].flat().some((one) => fixValue(name, one) === value)
      ) {
        delete result[name];
      }
    }
    return result;
  }
}

/** As browsers take it: sizes have their unit, and of several values they get one that they know. */
export const written = (style: StyleRecord): StyleRecord =>
  Object.fromEntries(
    Object.entries(style).map(([name, value]) => [
      name,
      Array.isArray(value)
        ? apply_css_fallbacks(
            toDashes(name),
            value.map((one) => fixValue(name, one)),
          )
        : fixValue(name, value),
    ]),
  );
