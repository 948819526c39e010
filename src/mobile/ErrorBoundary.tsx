import { Component, type ReactNode } from 'react';

interface Props {
  /** What is drawn depends on these: when one changes, drawing is tried again. */
  tries: readonly unknown[];
  on_error(failure: unknown): void;
  children: ReactNode;
}

/** Keeps what can't be drawn from taking the whole view with it: its own place stays empty. */
export class ErrorBoundary extends Component<Props, { failed?: readonly unknown[] }> {
  override state: { failed?: readonly unknown[] } = {};

  static getDerivedStateFromProps({ tries }: Props, { failed }: { failed?: readonly unknown[] }) {
    const is_new = failed?.some((value, at) => !Object.is(value, tries[at]));
    return is_new ? { failed: undefined } : null;
  }
  override componentDidCatch(failure: unknown): void {
    this.setState({ failed: this.props.tries });
    this.props.on_error(failure);
  }
  static getDerivedStateFromError = () => ({ failed: [] });

  override render(): ReactNode {
    return this.state.failed ? null : this.props.children;
  }
}
