import { CUSTOM_PROP_IDENTIFIER } from '@/constants/groups';
import type { ElementInstance } from '@/core/element_instance';

/** Values for the parameters of a view, by the names of their states: "param_genre". */
export type ViewParameters = Record<`${typeof CUSTOM_PROP_IDENTIFIER}${string}`, unknown>;

/** What a view's screen is opened with. */
export interface ViewRouteParams extends ViewParameters {
  viewId: string;
  /** Unless false, a swipe leads back from here. */
  canGoBack?: boolean;
  /** Given to the view alone that asks its user to update the app. */
  canUpdateViaRefresh?: unknown;
  /** True in the tab of a first view that no tab item leads to. */
  notIncludedInTabBar?: boolean;
}

/** The screens of every stack. A modal holds a stack of its own, which begins with these parameters. */
export type StackScreens = {
  StackNavigation: ViewRouteParams;
  ModalNavigation: ViewRouteParams;
};

/** Data for a view may come from a link, whose other fields must not say what is opened, or how. */
export const parameters_in = (data: object = {}): ViewParameters =>
  Object.fromEntries(
    Object.entries(data).filter(([name]) => name.startsWith(CUSTOM_PROP_IDENTIFIER)),
  );

/** Gives the view these values. A parameter without one keeps what it has. */
export function updateCustomProps(page: ElementInstance, parameters: ViewParameters): void {
  for (const [name, value] of Object.entries(parameters_in(parameters))) {
    if (value !== undefined) page.state(name, value);
  }
}
