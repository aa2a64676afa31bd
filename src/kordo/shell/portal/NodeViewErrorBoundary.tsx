import type { ReactNode } from 'react';
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { ErrorBoundary } from '../../../common/ui/ErrorBoundary';
import { kordoL10n } from '../../base/l10n/localizer';
import classes from './errorBoundary.module.css';

interface NodeViewErrorBoundaryProps {
  inline?: boolean;
  selected?: boolean;
  children: ReactNode;
}

/** Its text is only looked up when it is shown. */
function Notice({ inline, selected }: Omit<NodeViewErrorBoundaryProps, 'children'>) {
  const Box = inline ? 'span' : 'div';
  const className = [
    classes.errorBoundary,
    inline ? classes.errorBoundaryInline : classes.errorBoundaryBlock,
    selected && classes.errorBoundarySelected,
  ]
    .filter(Boolean)
    .join(' ');
  return <Box className={className}>{kordoL10n.t('Something went wrong.')}</Box>;
}

/** A block view that fails gives way to a short notice; the rest of the note keeps working. */
export function NodeViewErrorBoundary({ inline, selected, children }: NodeViewErrorBoundaryProps) {
  return (
    <ErrorBoundary
      fallback={<Notice inline={inline} selected={selected} />}
      onError={(error, stack) => {
        for (const line of ['A block view failed:', errorText(error), stack]) getLogger().error(line);
      }}
    >
      {children}
    </ErrorBoundary>
  );
}
