import { useLayoutEffect } from 'react';
import type { NodeViewProps } from '../../base/views/BaseNodeView';
import { NodeAwareness } from '../../base/widgets/awareness/NodeAwareness';
import { BlockControls } from '../../base/widgets/chrome/BlockControls';

export function HorizontalRule(block: NodeViewProps) {
  const { dom, selected } = block;
  useLayoutEffect(() => {
    dom.classList.toggle('selected', selected);
  }, [dom, selected]);
  return <BlockControls block={block} />;
}

/** A block that a newer client has made: it stays in the note as it is. */
export function UnsupportedBlock({ selected, decorations }: NodeViewProps) {
  return (
    <div className={selected ? 'kordo-block-inner selected' : 'kordo-block-inner'}>
      <NodeAwareness decorations={decorations} />
      <p>不支持的模块</p>
    </div>
  );
}
