/*
 * Wraps a panel in the common error boundary with nothing as its fallback, and logs what went
 * wrong.
 */
import type { ReactNode } from 'react';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { ErrorBoundary } from '../../../common/ui/ErrorBoundary';

interface ComponentErrorBoundaryProps {
  name?: string;
  attempt?: unknown;
  children: ReactNode;
}

/** A panel of the page that fails disappears. */
export function ComponentErrorBoundary({ name, attempt, children }: ComponentErrorBoundaryProps) {
  return (
    <ErrorBoundary
      fallback={null}
      attempt={attempt}
      onError={(error, stack) => {
        // Two entries: the component's name with the stack, then the error's text. Without a name
        // it reads [undefined].
        getLogger().error(`kordo component:[${name}] boundary error`, stack);
        getLogger().error(errorText(error));
      }}
    >
      {children}
    </ErrorBoundary>
  );
}
