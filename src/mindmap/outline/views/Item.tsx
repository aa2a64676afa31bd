import { type MouseEvent, memo, type PointerEvent } from 'react';
import { nodeIcons } from '../../base/icons/nodeIcons';
import { isMobile } from '../../base/platform';
import { displayMarkup, opacityOf } from '../../base/richText/displayMarkup';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { DRAG_HOTSPOT_CLASS_NAME, NODE_CONTENT_CLASSNAME } from '../constants';
import { i18n } from '../i18n';
import { cancelAllSelectedNodes, changeFoldingStatus, editNode } from '../store/actions';
import { appStore } from '../store/appStore';
import { toolbarStatusOf } from '../store/toolbarStatus';
import { checkChildrenExist } from '../tree/findNodeById';
import { ItemImage } from './ItemImage';
import { ItemLink } from './ItemLink';
import { NodeEditor } from './NodeEditor';
import { NodeMenu } from './NodeMenu';
import { useIsEdited } from './nodeMarks';
import { useSettings } from './settings';

export interface ItemProps {
  data: MindMapNode;
  /** 1 for the central topic. */
  depth: number;
}

const { dispatch, getState } = appStore;

function reportPress({ id, relatedUrl }: MindMapNode, isRightButton: boolean): void {
  const state = getState();
  const { eventManager, editNodeId } = state;
  eventManager?.dispatch('focusChanged', { focus: 1 });
  eventManager?.dispatch('toolbarStatus', {
    ...toolbarStatusOf(state, id),
    relatedUrl,
    canEditRichText: Boolean(editNodeId),
  });
  if (id === editNodeId || isRightButton) return;
  eventManager?.dispatch('nodeClicked', { id });
  eventManager?.dispatch('mindMappingAnalytics', {
    category: 'mindmap_outline',
    action: 'click_edit',
    label: 'mode_outline',
  });
}

function FoldingIcon({ id, isFolded = false }: MindMapNode) {
  const { platform, readonly } = useSettings();
  const title = i18n.getString(isFolded ? 'Node.foldingIcon.fold' : 'Node.foldingIcon.unfold');
  const toggle = (event: MouseEvent) => {
    event.stopPropagation();
    if (!readonly || isMobile(platform)) dispatch(changeFoldingStatus({ nodeId: id, status: !isFolded }));
  };
  return (
    <button
      type="button"
      className="outline__folding-icon"
      title={title}
      aria-label={title}
      aria-expanded={!isFolded}
      tabIndex={-1}
      onClick={toggle}
    />
  );
}

/** The dot by which a node is dragged; filled and hollow ones take turns from level to level. */
function DragPoint({ isFolded, depth }: { isFolded: boolean; depth: number }) {
  const isRoot = depth === 1;
  const classes = [DRAG_HOTSPOT_CLASS_NAME, 'outline__drag-point'];
  if (!isRoot && depth % 2 === 1) classes.push('outline__drag-point--hollow');
  if (isFolded) classes.push('outline__drag-point--folded');
  return (
    <span
      className={classes.join(' ')}
      title={isRoot ? undefined : i18n.getString('Node.dragPoint')}
      onPointerDown={event => {
        if (event.button === 2) dispatch(cancelAllSelectedNodes());
      }}
    />
  );
}

function NodeText({ html, name = '' }: MindMapNode) {
  const className = `${NODE_CONTENT_CLASSNAME} outline__text`;
  if (!html) return <div className={className}>{name}</div>;
  return (
    <div
      className={className}
      style={{ opacity: opacityOf(html) }}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: the markup has been cleaned.
      dangerouslySetInnerHTML={{ __html: displayMarkup(html) }}
    />
  );
}

/** One row of the outline. */
export const Item = memo(function Item({ data, depth }: ItemProps) {
  const { id, isFolded = false } = data;
  const { platform, readonly, edition } = useSettings();
  const isEdited = useIsEdited(id) && !readonly;

  const onPointerDown = (event: PointerEvent) => {
    if (!readonly && event.isPrimary) reportPress(data, event.button === 2);
  };
  const onClick = () => {
    if (readonly || isEdited) return;
    const { selectedGroup, isAllNodesSelected } = getState();
    if (selectedGroup.size || isAllNodesSelected) dispatch(cancelAllSelectedNodes());
    dispatch(editNode(id));
  };

  /** The host offers what to do with the icon. */
  const onIconClick = (icon: string) => (event: MouseEvent) => {
    if (readonly) return;
    const { x, y, width, height } = event.currentTarget.getBoundingClientRect();
    const info = { id, icon, pos: { x, y, width, height } };
    getState().eventManager?.dispatch('nodeIconClicked', { data: info });
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keys move between the texts.
    // biome-ignore lint/a11y/useKeyWithClickEvents: keys move between the texts.
    <div
      className={`outline__item${isEdited ? ' outline__item--edited' : ''}`}
      onPointerDown={onPointerDown}
      onClick={onClick}
    >
      {checkChildrenExist(data) && <FoldingIcon {...data} />}
      {isEdited && edition.hasNodeMenu && !isMobile(platform) && <NodeMenu id={id} />}
      <DragPoint isFolded={isFolded} depth={depth} />
      <div className="outline__content">
        <div className="outline__row">
          {data.relatedUrl && Object.keys(data.relatedUrl).length > 0 && <ItemLink {...data} />}
          {data.icons?.map(icon =>
            Object.hasOwn(nodeIcons, icon) ? (
              // biome-ignore lint/a11y/noStaticElementInteractions: the host's menu is for pointers.
              // biome-ignore lint/a11y/useKeyWithClickEvents: see above.
              <span key={icon} className="node__icon" onClick={onIconClick(icon)}>
                <img
                  src={nodeIcons[icon]}
                  alt={icon}
                  data-icon={icon}
                  width={20}
                  height={20}
                  draggable={false}
                />
              </span>
            ) : null,
          )}
          {isEdited ? <NodeEditor data={data} /> : <NodeText {...data} />}
        </div>
        {data.relatedImage && Object.keys(data.relatedImage).length > 0 && <ItemImage {...data} />}
      </div>
    </div>
  );
});
