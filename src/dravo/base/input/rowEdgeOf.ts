import { browserChecks } from '../../../common/dom/browserChecks';

type Edge = 'start' | 'end';

const edges: Partial<Record<string, Edge>> = browserChecks.isMac
  ? { 'Meta+ArrowLeft': 'start', 'Meta+ArrowRight': 'end' }
  : { Home: 'start', End: 'end' };

/** Where a key leads that goes to an edge of the row. */
export const rowEdgeOf = ({ key, ctrlKey, metaKey }: KeyboardEvent): Edge | undefined =>
  ctrlKey ? undefined : edges[metaKey ? `Meta+${key}` : key];
