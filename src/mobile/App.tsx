/*
 * Ties the start of the app to its first draw and follows the stage from there: nothing while
 * loading, a message after a failed start, otherwise the root view inside a guard against errors
 * in drawing.
 */
import { Component, type ReactNode, useEffect } from 'react';
import { or_throw } from '@/lib';
import { Failed } from './Failed';
import { RootView } from './RootView';
import { drawing_failed } from './run_app';
import { useStage } from './stage';
import { type StartProperties, start_once } from './start';

export { type AppData, type Metadata, setWindowValues } from './app_data';
export type { StartProperties } from './start';

/** The root component: starts the app when it is first drawn, and shows it once it is loaded. */
export function App(properties: StartProperties) {
  start_once(properties);
  const stage = useStage();

  useEffect(() => {
    if (stage !== 'loaded') return undefined;
    // Turned in a task of its own after the loaded view is committed; the cleanup cancels it if
    // the app is removed before.
    const timer = setTimeout(() => or_throw().element.ready_key.turn());
    return () => clearTimeout(timer);
  }, [stage]);

  if (stage === 'failed') return <Failed />;
  if (stage === 'loading') return null;
  return (
    <Guard>
      <RootView />
    </Guard>
  );
}

/**
 * React offers these two hooks to class components alone: the first empties the view, the second
 * reports the failure.
 */
class Guard extends Component<{ children: ReactNode }> {
  override state = { has_failed: false };

  static getDerivedStateFromError = () => ({ has_failed: true });

  override componentDidCatch(failure: unknown): void {
    drawing_failed(failure);
  }

  override render(): ReactNode {
    return this.state.has_failed ? null : this.props.children;
  }
}
