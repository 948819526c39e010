/** @jsxImportSource solid-js */
import { type JSX, Show, untrack } from 'solid-js';

interface Properties {
  when: unknown;
  fallback?: JSX.Element;
  /** Decides once, for good. */
  isStatic?: boolean;
  children: JSX.Element;
}

export function OptimizedShow(props: Properties): JSX.Element {
  // Both isStatic and when are read untracked here, so a later change of either does not switch
  // between the children and the fallback.
  if (untrack(() => props.isStatic)) {
    return untrack(() => props.when) ? props.children : props.fallback;
  }
  return (
    <Show when={props.when} fallback={props.fallback}>
      {props.children}
    </Show>
  );
}
