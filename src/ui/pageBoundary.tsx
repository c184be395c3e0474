import { Component, type ReactElement, type ReactNode } from 'react';
import { useSessionStore } from '@/accounts/session';
import { discardData } from '@/api/cache';
import { EmptyState } from './states';

/** A page that fails again this soon after a new try fails for good. */
const AGAIN_MS = 10_000;

/**
 * Keeps what goes wrong while a page is drawn to that page. What it was drawn from may be to blame, and would be at each
 * start: the account's data goes before the next try.
 */
export class PageBoundary extends Component<{ children: ReactNode }, { failed: boolean }> {
  override state = { failed: false };
  #failedAt = Number.NEGATIVE_INFINITY;

  static getDerivedStateFromError = () => ({ failed: true });

  override componentDidCatch(): void {
    discardData(useSessionStore.getState().session);
    const now = Date.now();
    if (now - this.#failedAt > AGAIN_MS) this.#tryAgain();
    this.#failedAt = now;
  }

  #tryAgain = () => this.setState({ failed: false });

  override render(): ReactNode {
    if (!this.state.failed) return this.props.children;
    return (
      <EmptyState
        icon="exclamationmark.triangle"
        title="This page cannot be shown"
        message="Something went wrong while it was drawn."
        action={{ title: 'Try again', onPress: this.#tryAgain }}
      />
    );
  }
}

/** For the stacks of pages. */
export const boundaryLayout = ({ children }: { children: ReactElement }): ReactElement => (
  <PageBoundary>{children}</PageBoundary>
);
