import { Component, type ErrorInfo, type ReactNode } from 'react';

interface ErrorBoundaryProps {
  children?: ReactNode;
  /** Stands in the place of what failed. */
  fallback?: ReactNode;
  /** What has failed is drawn once more when this changes. */
  attempt?: unknown;
  onError: (error: unknown, componentStack: string) => void;
}

/** Keeps a component that fails while drawing from taking the rest of the page with it. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, { hasError: boolean }> {
  state = { hasError: false };

  static getDerivedStateFromError() {
    return { hasError: true };
  }

  componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    this.props.onError(error, componentStack ?? '');
  }

  componentDidUpdate({ attempt }: ErrorBoundaryProps, { hasError }: { hasError: boolean }): void {
    if (hasError && attempt !== this.props.attempt) this.setState({ hasError: false });
  }

  render(): ReactNode {
    return this.state.hasError ? this.props.fallback : this.props.children;
  }
}
