import { type ComponentType, type MouseEvent, type ReactNode, useState } from 'react';
import { Icon } from '../../../common/ui/icons/Icon';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { platform } from '../../base/config/platform';
import { kordoL10n } from '../../base/l10n/localizer';
import { useStoreValue } from '../../base/store/useStoreValue';
import type { NodeViewRecord } from '../../base/views/BaseNodeView';
import { NodeAwareness } from '../../base/widgets/awareness/NodeAwareness';
import { BlockBorder } from '../../base/widgets/chrome/BlockBorder';
import { BlockHandles } from '../../base/widgets/chrome/BlockHandles';
import { HoverMenu, type HoverMenuItem } from '../../base/widgets/chrome/HoverMenu';
import { hoverMenuIcons } from '../../base/widgets/chrome/hoverMenuIcons';
import { useBlockHover } from '../../base/widgets/chrome/useBlockHover';
import { ResourcePlaceholder } from './ResourcePlaceholder';
import { STATE } from './resourceState';
import { type LazyVisibility, withLazyVisibility } from './withLazyVisibility';
import './resources.css';

interface ResourceFrameProps {
  block: NodeViewRecord;
  className: string;
  menu: HoverMenuItem[];
  onContextMenu?: (event: MouseEvent) => void;
  children: ReactNode;
}

/** What stands around every resource that the host has: handle, menu, outline of comments, search hits. */
export function ResourceFrame({ block, className, menu, onContextMenu, children }: ResourceFrameProps) {
  const { node, view, getPos, selected, decorations, dom } = block;
  const { url, hash, reference, state } = node.attrs;
  const editable = useStoreValue(({ noteInformation }) => noteInformation.editable);
  const isHovered = useBlockHover(dom);
  const [box, setBox] = useState<HTMLDivElement | null>(null);
  const pos = getPos();
  const isDeepFound = decorations.some(({ spec }) => spec.deepFindBlock);
  const isFound = isDeepFound || decorations.some(({ spec }) => spec.findBlock);
  const isSelected = selected || decorations.some(({ spec }) => spec.isInSelection);
  const classes = [
    'kordo-block-inner vq-media-resource resource-frame',
    className,
    state && `resource-${state}`,
    isSelected && 'selected',
    isFound && 'resource-found',
  ];
  const hasControls = editable && platform.getIsDesktop() && (isHovered || selected) && pos !== undefined;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the menu at a right click; its items are in the bar, too.
    <div
      ref={setBox}
      className={classes.filter(Boolean).join(' ')}
      data-reference={reference}
      data-src={url}
      data-hash={hash}
      data-popover-update={pos || ''}
      onContextMenu={onContextMenu}
    >
      {hasControls && (
        <>
          <div className="block-hover-button-warp">
            <BlockHandles view={view} getPos={getPos} node={node} />
          </div>
          <HoverMenu menus={menu} pos={view.state.doc.resolve(pos)} el={box} selected={selected} />
        </>
      )}
      <BlockBorder node={node} selected={selected} style={{ borderRadius: 6 }} />
      {isDeepFound && (
        <div className="resource-deep-find">
          <Icon icon={hoverMenuIcons.preview} size={14} /> {kordoL10n.t('deep find content')}
        </div>
      )}
      {children}
    </div>
  );
}

/** Draws a resource's own view once the host has its data and the block has been on screen. */
export function whenLoaded(
  View: ComponentType<NodeViewRecord>,
  logo?: IconSymbol,
): ComponentType<NodeViewRecord> {
  return withLazyVisibility(function ResourceBlock(block: NodeViewRecord & LazyVisibility) {
    const { node, lazyRef, lazyVisible, decorations } = block;
    const { attrs } = node;
    const editable = useStoreValue(({ noteInformation }) => noteInformation.editable);
    const isReady = attrs.metaexist === true && attrs.state === STATE.LOADED;
    return (
      <>
        <NodeAwareness decorations={decorations} />
        <div ref={lazyRef}>
          {!lazyVisible ? (
            <div style={{ height: 37 }} />
          ) : isReady ? (
            <View {...block} />
          ) : (
            <ResourcePlaceholder {...block} editable={editable} logo={logo} />
          )}
        </div>
      </>
    );
  });
}
