import type { ReactNode } from 'react';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { ErrorBoundary } from '../../../common/ui/ErrorBoundary';

/** A panel of the page that fails disappears. */
export function ComponentErrorBoundary({ name, children }: { name?: string; children: ReactNode }) {
  return (
    <ErrorBoundary
      fallback={null}
      onError={(error, stack) => {
        getLogger().error(`kordo component:[${name}] boundary error`, stack);
        getLogger().error(errorText(error));
      }}
    >
      {children}
    </ErrorBoundary>
  );
}
