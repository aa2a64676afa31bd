/*
 * Wraps a resource's content in a root element that carries its state as class names and its
 * identity as data attributes. The node, the selection and the decorations of the block decide the
 * classes; the controls and the border come before the children that the caller passes in.
 */
import { type HTMLAttributes, useState } from 'react';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { kordoL10n } from '../../base/l10n/localizer';
import type { NodeViewProps } from '../../base/views/BaseNodeView';
import { BlockBorder } from '../../base/widgets/chrome/BlockBorder';
import { BlockControls } from '../../base/widgets/chrome/BlockControls';
import type { HoverMenuItem } from '../../base/widgets/chrome/HoverMenu';

interface ResourceFrameProps extends HTMLAttributes<HTMLElement> {
  block: NodeViewProps;
  tag?: 'div' | 'vq-video';
  /** Those that are false are left out. */
  classes: (string | false)[];
  menu: () => HoverMenuItem[];
}

/** What stands around every resource that the host has: handle, menu, outline of comments, search hits. */
export function ResourceFrame({
  block,
  tag = 'div',
  classes,
  menu,
  children,
  ...attributes
}: ResourceFrameProps) {
  const { node, getPos, selected, decorations } = block;
  const { url, hash, reference, state } = node.attrs;
  // State and not a ref: storing the element draws the frame again, so BlockControls gets a real
  // anchor in place of the null of the first drawing.
  const [box, setBox] = useState<HTMLElement | null>(null);
  const inFindBlockRange = decorations.some(({ spec }) => spec.findBlock || spec.deepFindBlock);
  // Counts a block within a larger selection too, but BlockBorder gets only the plain `selected`.
  const isSelected = selected || decorations.some(({ spec }) => spec.isInSelection);
  const names = [
    'kordo-block-inner vq-media-resource resource-frame',
    ...classes,
    state && `resource-${state}`,
    isSelected && 'selected',
    inFindBlockRange && 'resource-found',
  ];
  // The cast is for the type checker alone: 'vq-video' is still drawn as that tag, with the props
  // of a div.
  const Root = tag as 'div';
  return (
    <Root
      ref={setBox}
      className={names.filter(Boolean).join(' ')}
      data-reference={reference}
      data-src={url}
      data-hash={hash}
      data-popover-update={getPos() || ''}
      {...attributes}
    >
      <BlockControls block={block} menu={menu} anchor={box} />
      <BlockBorder node={node} selected={selected} style={{ borderRadius: 6 }} />
      {decorations.some(({ spec }) => spec.deepFindBlock) && (
        <div className="resource-deep-find">
          <Icon icon={commonIcons.search} size={14} /> {kordoL10n.t('deep find content')}
        </div>
      )}
      {children}
    </Root>
  );
}
