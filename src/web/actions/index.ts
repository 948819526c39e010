import core_actions, { type OfActions } from '@/core/core_actions';
import type { ActionDefinition } from '@/lang/contracts/action';
import { AnimateElement } from './AnimateElement';
import { ChangePage } from './ChangePage';
import { GoPrevious } from './GoPrevious';
import { OpenURL } from './OpenURL';
import { PauseWFClient } from './PauseWFClient';
import { RefreshPage } from './RefreshPage';
import { ScrollToElement } from './ScrollToElement';
import { SetFocusToElement } from './SetFocusToElement';

/** What web pages do differently, or alone, by the names of the actions. */
const web_actions: OfActions<Partial<ActionDefinition>> = {
  ChangePage,
  RefreshPage,
  GoPrevious,
  OpenURL,
  PauseWFClient,
  ScrollToElement,
  AnimateElement,
  SetFocusToElement,
};

/** For the start of a page, before any workflow is read. */
export function add_web_actions(): void {
  for (const [name, own] of Object.entries(web_actions)) {
    core_actions[name] = { ...(core_actions[name] as ActionDefinition), ...own };
  }
}
