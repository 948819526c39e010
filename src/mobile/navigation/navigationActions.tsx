import { createContext, type ReactNode } from 'react';

/** Makes a view the new first one: all open views are dropped, and the navigation begins afresh. */
export type ResetView = (viewId: string, data?: Record<string, unknown>) => void;

export const ResetViewContext = createContext<ResetView | undefined>(undefined);

export function ResetViewProvider(props: { resetView: ResetView; children: ReactNode }) {
  return <ResetViewContext value={props.resetView}>{props.children}</ResetViewContext>;
}
