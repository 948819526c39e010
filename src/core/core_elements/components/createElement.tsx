/** @jsxImportSource solid-js */
import { type Component, createComponent, type JSX } from 'solid-js';
import type { PropertyApplication } from '@/core/property_applications/PropertyApplication';
import type { AuthorValue } from '@/lang/contracts/values';
import type { GenericElement } from '@/lang/elements/GenericElement';
import type { WebElementInstance } from '@/web/instance/WebElementInstance';
import { onAfterMount } from './autorun_hooks';
import { BodyPortal } from './BodyPortal';
import { createCanvasRef, createVisibilityLatch } from './canvas_ref';
import { type StyleRecord, toClass } from './css_text';
import { follow_styles, plan_styles, type StylePlan } from './element_styles';
import { id_property } from './id_property';
import { applications_to_node, follow_application } from './node_applications';
import type { ComponentProperty, ComponentStyle } from './properties';
import { draw_wrapped } from './wrapping';

/** What a component follows of its element. */
export interface ElementParts {
  /** By the name under which the component gets the value. */
  properties: Record<string, ComponentProperty>;
  /** Later ones win. */
  styles: readonly ComponentStyle[];
}

/** What a page that was rendered ahead knows of an element. */
export interface ComponentCache<Computed = AuthorValue> {
  preCached?: Computed;
  /** The properties that can't change. */
  statics: Record<string, true | undefined>;
  props: Record<string, AuthorValue>;
  /** In the order of the styles. */
  styles: readonly (StyleRecord | undefined)[];
}

/** What whoever draws an element gives, with whatever the component of its type knows beside that. */
interface GivenProps {
  instance: WebElementInstance;
  children?: JSX.Element;
  [more: string]: unknown;
}

/** What a component gets, beside its pre-computed values and properties. */
export interface ElementProps {
  instance: WebElementInstance;
  children?: JSX.Element;
  /** For its root node, as are the three below. */
  ref: (node?: HTMLElement) => void;
  id?: string;
  classList: Record<string, boolean>;
  style: JSX.CSSProperties;
  /** For nodes below that one, by selector. */
  childStyles: Record<string, JSX.CSSProperties | undefined>;
  /** Whether the element has ever been visible. */
  turnedVisible: boolean;
  /** In the editor, for types that place its wrapper themselves. */
  wrapper?: Component<{ style?: JSX.CSSProperties; children?: JSX.Element }>;
}

// biome-ignore lint/suspicious/noExplicitAny: each component names the properties that its parts list.
type ElementComponent = Component<any>;

/** The web component of an element type. */
export interface ComponentBuilder<Computed = AuthorValue> {
  component: ElementComponent;
  preCompute: ((element: GenericElement) => Computed) | undefined;
  listProperties(element: GenericElement, computed: Computed): ElementParts;
  /** Makes what draws all instances of the element. */
  buildComponent(
    element: GenericElement,
    cache?: ComponentCache<Computed>,
  ): (props: GivenProps) => JSX.Element;
}

/**
 * Makes the web component of a type. What follows from an element's settings alone is worked out once
 * for all its instances: `preCompute` gives it, and the component gets it with its properties.
 */
export function createElement<Computed = undefined>(
  component: ElementComponent,
  preCompute: ((element: GenericElement) => Computed) | undefined,
  listProperties: ComponentBuilder<Computed>['listProperties'],
): ComponentBuilder<Computed> {
  const builder: ComponentBuilder<Computed> = {
    component,
    preCompute,
    listProperties,
    buildComponent(element, cache) {
      const plan = make_plan(builder, element, cache);
      return (given) => draw(plan, given);
    },
  };
  return builder;
}
export default createElement;

/** What all instances of an element share. */
interface Plan {
  component: ElementComponent;
  fixed: Record<string, AuthorValue>;
  followed: [name: string, property: ComponentProperty, cached: AuthorValue][];
  styles: StylePlan;
  /** What can't be told as a style, and so is written into the node. */
  applied_to_node: PropertyApplication[];
  classes: Record<string, boolean>;
}

function make_plan<Computed>(
  { component, preCompute, listProperties }: ComponentBuilder<Computed>,
  element: GenericElement,
  cache?: ComponentCache<Computed>,
): Plan {
  const computed = (cache ? cache.preCached : preCompute?.(element)) as Computed;
  const { properties, styles } = listProperties(element, computed);
  const fixed: Plan['fixed'] = { ...(computed as object) };
  const followed: Plan['followed'] = [];
  for (const [name, property] of Object.entries({ ...properties, id: id_property })) {
    const cached = cache?.props[name];
    if (cache?.statics[name]) fixed[name] = property.computeStaticClient(cached);
    else followed.push([name, property, cached]);
  }
  const names = ['kestro-element', element.type(), toClass(element.ssr_key())];
  const classes = Object.fromEntries(names.map((name) => [name, true]));
  return {
    component,
    fixed,
    followed,
    styles: plan_styles(styles, cache?.styles),
    applied_to_node: applications_to_node(element),
    classes,
  };
}

export const CIRCULAR =
  'This is a circular Reusable Element... Reusable Elements cannot contain themselves (or other Reusable Elements that contain them).';

function draw(plan: Plan, given: GivenProps): JSX.Element {
  const { instance } = given;
  const { element } = instance;
  const has_been_seen = createVisibilityLatch(instance);
  const props = { ...plan.fixed } as ElementProps;
  const offer = (name: string, get: () => unknown) =>
    Object.defineProperty(props, name, { get, enumerable: true, configurable: true });

  offer('turnedVisible', has_been_seen);
  for (const [name, property, cached] of plan.followed) {
    offer(name, property.createClientWatcher(instance, cached, has_been_seen));
  }
  Object.defineProperties(props, Object.getOwnPropertyDescriptors(given));
  if (element.type() === 'CustomElement' && instance.is_self_nested_custom()) {
    offer('children', () => CIRCULAR);
  }
  const styles = follow_styles(plan.styles, instance, has_been_seen);
  offer('style', styles.own);
  const is_edited = instance.edit_mode();
  const classList = is_edited ? { 'inner-element': true } : plan.classes;
  const ref = createCanvasRef(instance);
  const more = { ref, classList, childStyles: styles.below, wrapper: undefined };
  for (const [name, value] of Object.entries(more)) offer(name, () => value);

  onAfterMount(() => {
    if (instance.is_destroyed()) return;
    for (const application of plan.applied_to_node) follow_application(application, instance);
    instance.mark_drawn();
    if (!element.draws_own_children()) instance.mark_children_drawn();
  });

  if (is_edited) return draw_wrapped(plan.component, props, styles.outer);
  const view = () => createComponent(plan.component, props);
  const is_apart = instance.attach_to_body() && !instance.thumbnail_mode();
  return is_apart ? <BodyPortal>{view()}</BodyPortal> : view();
}
