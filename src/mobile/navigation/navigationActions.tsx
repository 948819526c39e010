import { type NavigationProp, type ParamListBase, useNavigation } from '@react-navigation/native';
import { createContext, type ReactNode, useContext, useMemo } from 'react';
import { findTabItem, getGlobalTabBar } from '@/core/core_elements/shared/tab_bar_utils';
import { OwnerError, UnexpectedError } from '@/u/shared/errors';
import { view_must_exist } from './deleted_views';
import { all_close, move_focus } from './open_views';

/** Makes a view the new first one: all open views are dropped, and the navigation begins afresh. */
export type ResetView = (viewId: string, data?: Record<string, unknown>) => void;

const ResetViewContext = createContext<ResetView | undefined>(undefined);

export function ResetViewProvider(props: { resetView: ResetView; children: ReactNode }) {
  return <ResetViewContext value={props.resetView}>{props.children}</ResetViewContext>;
}

type Navigation = NavigationProp<ParamListBase>;

/** The steps that leave the stack of a view. They settle once another view has the focus. */
export interface NavigationActions {
  navigateToTab(viewId: string): Promise<void>;
  resetView(viewId: string, data?: Record<string, unknown>): Promise<void>;
}

export function useNavigationActions(): NavigationActions {
  const navigation = useNavigation<Navigation>();
  const reset = useContext(ResetViewContext);
  if (!reset) throw new UnexpectedError('Missing reset view context');

  return useMemo(() => {
    const begin_afresh = (viewId: string, data?: Record<string, unknown>) => {
      all_close();
      return move_focus(() => reset(viewId, data));
    };
    return {
      async navigateToTab(viewId) {
        const tabs = await popModals(navigation);
        const tab_bar = getGlobalTabBar();
        if (!tab_bar) return;
        if (tabs) await open_tab(tabs, findTabItem(tab_bar, viewId)?.id(), viewId);
        else {
          view_must_exist(viewId);
          await begin_afresh(viewId);
        }
      },
      async resetView(viewId, data) {
        view_must_exist(viewId);
        await popModals(navigation);
        await begin_afresh(viewId, data);
      },
    };
  }, [navigation, reset]);
}

async function open_tab(
  tabs: Navigation,
  name: string | null | undefined,
  viewId: string,
): Promise<void> {
  if (!name) throw new OwnerError(`Could not find tab item ${viewId}`);
  const { index, routeNames } = tabs.getState();
  if (routeNames[index] !== name) await move_focus(() => tabs.navigate(name));
}

/** What the slide of a modal takes. */
const TIME_TO_CLOSE = 400;

const holds_tabs = (navigation: Navigation) => navigation.getState().type === 'tab';

/** Whether its user sees the tab in which a screen lies. Without tabs nothing else is there to see. */
export function is_in_open_tab(navigation: Navigation): boolean {
  const around: Navigation | undefined = navigation.getParent();
  if (!around) return true;
  return holds_tabs(around) ? around.isFocused() : is_in_open_tab(around);
}

/** Closes the modals around a screen, the inner one first, and gives the tabs that lie under them. */
export async function popModals(navigation?: Navigation): Promise<Navigation | undefined> {
  let screen = navigation;
  while (screen && !holds_tabs(screen)) {
    const around: Navigation | undefined = screen.getParent();
    if (around && !holds_tabs(around)) around.goBack();
    await new Promise((resume) => setTimeout(resume, TIME_TO_CLOSE));
    screen = around;
  }
  return screen;
}
