import { BottomTabBarHeightContext } from '@react-navigation/bottom-tabs';
import { HeaderHeightContext } from '@react-navigation/elements';
import { NavigationContext, NavigationRouteContext } from '@react-navigation/native';
import { type Context, type ReactNode, use } from 'react';
import { KeyboardContext } from './KeyboardContext';
import { SheetContext } from './SheetContext';
import { TabScreenContext } from './TabScreenContext';

/** What components ask of the place that they stand in. */
const scopes = [
  BottomTabBarHeightContext,
  HeaderHeightContext,
  KeyboardContext,
  NavigationContext,
  NavigationRouteContext,
  SheetContext,
  TabScreenContext,
] as Context<unknown>[];

/**
 * What a portal draws stands at its host, and knows the host's place alone. The result gives it the
 * place of the component that calls this.
 */
export function usePlace(): (content: ReactNode) => ReactNode {
  const values = scopes.map((scope) => use(scope));
  return (content) =>
    scopes.reduce((inner, Scope, at) => <Scope value={values[at]}>{inner}</Scope>, content);
}
