import { type ReactNode, Suspense, startTransition, useLayoutEffect, useState } from 'react';
import { Autorun } from '@/u/shared/async/autorun';
import { type KeyBase, run_without_catching_not_ready, WaitFor } from '@/u/shared/async/k_async';
import { run_outside } from '@/u/shared/async/reactive_state';
import { NotReadyError } from '@/u/shared/errors';
import { ErrorBoundary } from '../ErrorBoundary';
import { await_commit, has_committed } from './following';

type Properties = Record<string, unknown>;
/** A component without a React class: its hooks are those of whoever calls it. */
type ComponentFunction = (properties: Properties) => ReactNode;

/** Follows what the last draw of one component has read. */
class Tracking {
  /** What was drawn last, for the time while the next draw waits for data. */
  picture: ReactNode = null;
  private watcher: Autorun | undefined = undefined;
  private redraw: (() => void) | undefined = undefined;
  private has_changed = false;

  /** Gives what the function draws, or throws what it throws; for a value still loading, a promise. */
  draw(fn: () => ReactNode): ReactNode {
    this.watcher?.destroy();
    this.has_changed = false;
    let draw: (() => ReactNode) | undefined = fn;
    let drawn: ReactNode;
    let failure: { thrown: unknown } | undefined;
    const run = () => {
      try {
        drawn = draw?.();
      } catch (thrown) {
        failure = { thrown };
      }
      draw = undefined;
    };
    const watcher = new Autorun(
      () => {
        // Code draws only while React does. The second run tells that something has changed.
        if (draw) run_without_catching_not_ready(run);
        else this.change();
      },
      { watcher: true },
    );
    this.watcher = watcher;
    run_outside(() => watcher.get_current(true));
    if (!this.redraw) await_commit(watcher);
    if (!failure) return drawn;
    const { thrown } = failure;
    if (!(thrown instanceof NotReadyError)) throw thrown;
    throw new Promise<void>((resolve) => WaitFor(thrown.not_ready_key as KeyBase, resolve));
  }

  private change(): void {
    this.has_changed = true;
    this.redraw?.();
  }

  /** It now stands on the screen. Gives what ends that. */
  attach(redraw: () => void): () => void {
    this.redraw = redraw;
    if (this.watcher) has_committed(this.watcher);
    if (this.has_changed || !this.watcher?.alive()) redraw();
    return () => {
      this.redraw = undefined;
      this.watcher?.destroy();
    };
  }
}

interface Props {
  component: ComponentFunction;
  /** Gives what the component is drawn with; asked at each draw. */
  get_properties: () => Properties;
  /** When one changes, the component is drawn anew, also after it has failed. */
  dependencies: readonly unknown[];
  on_error(failure: unknown): void;
}

/**
 * Draws a component whose code reads the app's data by itself, outside all hooks of the runtime: each
 * change draws it again. While data are loading its last picture stays, and a failure empties its own
 * place alone.
 */
export function TrackedComponent({ dependencies, on_error, ...drawn }: Props) {
  const [tracking] = useState(() => new Tracking());
  const [changes, count] = useState(0);
  useLayoutEffect(() => {
    // React keeps the present picture of what a transition has to wait for.
    const redraw = () => startTransition(() => count((before) => before + 1));
    return tracking.attach(() => queueMicrotask(redraw));
  }, [tracking]);
  return (
    <ErrorBoundary tries={[...dependencies, changes]} on_error={on_error}>
      <Suspense fallback={<LastPicture tracking={tracking} />}>
        <Draw {...drawn} tracking={tracking} />
      </Suspense>
    </ErrorBoundary>
  );
}

const LastPicture = ({ tracking }: { tracking: Tracking }) => tracking.picture;

function Draw({
  component,
  get_properties,
  tracking,
}: Pick<Props, 'component' | 'get_properties'> & { tracking: Tracking }) {
  const picture = tracking.draw(() => component(get_properties()));
  useLayoutEffect(() => {
    tracking.picture = picture;
  });
  return picture;
}
