import type { NodeViewProps } from '../../base/views/BaseNodeView';
import { lazyInPlace } from '../../base/views/lazyInPlace';
import { ResourceRow } from './ResourcePlaceholder';
import { whenLoaded } from './whenLoaded';

/**
 * Just icon and name: ResourceRow gets no children, so no status shows.
 */
const Meanwhile = ({ node }: NodeViewProps) => (
  <div className="kordo-block-inner resource-placeholder">
    <ResourceRow node={node} />
  </div>
);

export const AudioBlock = whenLoaded(
  lazyInPlace(async () => (await import('../audio/AudioBlockView')).default, Meanwhile),
);
export const VideoBlock = whenLoaded(
  lazyInPlace(async () => (await import('../video/VideoBlockView')).default, Meanwhile),
);
