/*
 * Draws one row of the outline and turns what the pointer does on it into store actions or reports
 * to the host. `useEditFocus` tells the row whether it is being edited, and by that `Item` shows
 * either `NodeEditor` or the still text of `NodeContent`. A press runs `handleItemClick` first,
 * and the click that follows opens the node if it isn't open yet. Standing alone, the outline
 * opens a node itself at the press; otherwise the press is reported.
 */
import { type MouseEvent, memo, useState } from 'react';
import { fieldInUse } from '../../../common/dom/fieldInUse';
import { nodeIcons } from '../../base/icons/nodeIcons';
import { isMobile } from '../../base/platform';
import { displayMarkup, opacityOf } from '../../base/richText/displayMarkup';
import type { MindMapNode } from '../../base/tree/treeRecord';
import { DRAG_HOTSPOT_CLASS_NAME, NODE_CONTENT_CLASSNAME } from '../constants';
import { opensText } from '../gestures/opensText';
import { i18n } from '../i18n';
import { cancelAllSelectedNodes, changeFoldingStatus, editNode } from '../store/actions';
import { appStore } from '../store/appStore';
import { report, reportStatus, track } from '../store/report';
import { checkChildrenExist, hasFoldedChildren } from '../tree/findNodeById';
import { wordsOf } from '../tree/nodeText';
import { ItemImage } from './ItemImage';
import { ItemLink } from './ItemLink';
import { NodeEditor } from './NodeEditor';
import { NodeMenu } from './NodeMenu';
import { useEditFocus } from './nodeMarks';
import { useSettings } from './settings';

export interface ItemProps {
  data: MindMapNode;
  /** 1 for the central topic. */
  depth: number;
}

/**
 * Handlers read the store through `getState` when the event comes, so they see its present state
 * and not that of the last render.
 */
const { dispatch, getState } = appStore;

/** A mouse button goes down on a row's content, or a finger has tapped it: one that scrolls doesn't count. */
function handleItemClick(event: MouseEvent, { id }: MindMapNode): void {
  // Read before anything is dispatched: `editNodeId` is the node open up to now. Pressing a row
  // while none is open therefore reports `canEditRichText` as false, even though the press may
  // lead to an open text.
  const { editNodeId, isStandalone } = getState();
  report('focusChanged', { focus: 1 });
  reportStatus(id, { canEditRichText: Boolean(editNodeId) });
  // Found only if the row has an editable field. A press on the field or inside it fails the test
  // below, and the browser sets the caret there itself.
  const field = event.currentTarget.querySelector<HTMLElement>('[contenteditable]');
  // A press beside the letters would take the focus from a text that stays open.
  if (field && field !== event.target && (event.target as Element).contains(field)) {
    event.preventDefault();
    field.focus({ preventScroll: true });
  }
  // A row that is already open needs nothing more. The right button is left to the context menu's
  // handler.
  if (id === editNodeId || event.button === 2) return;
  if (isStandalone) {
    // The text under the pointer gives way to the editor, which has taken the focus.
    event.preventDefault();
    // The old field loses the focus before the new node is dispatched, so what listens to its blur
    // still finds the former `editNodeId` in the store.
    fieldInUse()?.blur();
    dispatch(editNode(id));
  } else report('nodeClicked', { id });
  track('click_edit', 'mode_outline');
}

function FoldingIcon({ id, isFolded }: { id: string; isFolded: boolean }) {
  const title = i18n.getString(isFolded ? 'Node.foldingIcon.fold' : 'Node.foldingIcon.unfold');
  const handleFoldingIconClick = (event: MouseEvent) => {
    // Keeps the click from handlers on the elements around the button.
    event.stopPropagation();
    // Passes the opposite of what is drawn: a folded node sends `status: false`.
    dispatch(changeFoldingStatus({ nodeId: id, status: !isFolded }));
  };
  return (
    <button
      type="button"
      className="outline__folding-icon"
      title={title}
      aria-label={title}
      aria-expanded={!isFolded}
      tabIndex={-1}
      onClick={handleFoldingIconClick}
    />
  );
}

/** The dot by which a node is dragged; filled and hollow ones take turns from level to level. */
function DragPoint({ isFolded, depth }: { isFolded: boolean; depth: number }) {
  // The root has depth 1, which is odd too, so it has to be left out by name. Depth 2 is filled, 3
  // hollow, 4 filled again.
  const isRoot = depth === 1;
  const classes = [DRAG_HOTSPOT_CLASS_NAME, 'outline__drag-point'];
  if (!isRoot && depth % 2 === 1) classes.push('outline__drag-point--hollow');
  if (isFolded) classes.push('outline__drag-point--folded');
  return (
    <span
      className={classes.join(' ')}
      title={isRoot ? undefined : i18n.getString('Node.dragPoint')}
      onPointerDown={event => {
        // The right button on the dot drops the selection of nodes as soon as it goes down.
        if (event.button === 2) dispatch(cancelAllSelectedNodes());
      }}
    />
  );
}

function NodeContent({ data }: { data: MindMapNode }) {
  const { isStandalone } = useSettings().edition;
  const { html } = data;
  const className = `${NODE_CONTENT_CLASSNAME} outline__text`;
  // Plain words are drawn when there is no markup or the outline stands alone. The key sets this
  // `div` apart from the one below, so React makes a new element when a node goes from one to the
  // other and doesn't reuse one whose content came from `innerHTML`.
  if (!html || isStandalone)
    return (
      <div key="words" className={className}>
        {wordsOf(data, isStandalone)}
      </div>
    );
  return (
    <div
      className={className}
      style={{ opacity: opacityOf(html) }}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: the markup has been cleaned.
      dangerouslySetInnerHTML={{ __html: displayMarkup(html) }}
    />
  );
}

/** The host offers what to do with an icon that is clicked. */
function NodeIcon({ id, icon }: { id: string; icon: string }) {
  const { readonly } = useSettings();
  // Only the table's own entries count: an unknown name, or an inherited one such as `toString`,
  // draws nothing.
  if (!Object.hasOwn(nodeIcons, icon)) return null;
  const handleNodeIconClick = (event: MouseEvent) => {
    // The box is measured at the click, in the coordinates of the window, and copied into a plain
    // object for the report.
    const { x, y, width, height } = event.currentTarget.getBoundingClientRect();
    if (!readonly) report('nodeIconClicked', { data: { id, icon, pos: { x, y, width, height } } });
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the host's menu is for pointers.
    // biome-ignore lint/a11y/useKeyWithClickEvents: see above.
    <span className="node__icon" onClick={handleNodeIconClick}>
      <img src={nodeIcons[icon]} alt={icon} data-icon={icon} width={20} height={20} draggable={false} />
    </span>
  );
}

/**
 * An empty record counts as none: `{}` and `undefined` both give false, `{ url: '' }` gives true.
 */
const hasFields = (record: object | undefined) => Object.keys(record ?? {}).length > 0;

/** One row of the outline. */
export const Item = memo(function Item({ data, depth }: ItemProps) {
  // `memo` passes over a row whose `data` and `depth` are the same as before. An edit must
  // therefore give a changed node a new object, as `changeNode` does; a node altered in place
  // would keep its old look.
  const { id } = data;
  const { platform, readonly, edition } = useSettings();
  const { isStandalone } = edition;
  const focus = useEditFocus(id);
  // With `'image'` the picture is chosen and the text stays a still one; any other focus opens the
  // editor.
  const isWritten = focus !== undefined && focus !== 'image';
  const [isMenuOpen, changeNodeMenuStatus] = useState(false);
  // Closes the menu along with the text; otherwise it would be open again the next time this row
  // is edited. The state is false after that, so the render isn't repeated further.
  if (isMenuOpen && !isWritten) changeNodeMenuStatus(false);
  const isFolded = hasFoldedChildren(data);
  const onPhone = isMobile(platform);
  // A phone can fold while reading; elsewhere the button is there only when the outline can be
  // written.
  const shouldShowFoldingIcon = checkChildrenExist(data) && (onPhone || !readonly);
  const showNodeMenu = isWritten && !isStandalone && !onPhone;

  // The common gate for the row's mouse handlers: a read-only outline or a target that `opensText`
  // refuses ends the event here, without a report.
  const onText = (handle: (event: MouseEvent) => void) => (event: MouseEvent) => {
    if (!readonly && opensText(event.target as Element)) handle(event);
  };
  // Does nothing on an open row, so clicking inside the text doesn't dispatch `editNode` again.
  const handleItemContainerClick = () => isWritten || dispatch(editNode(id));
  // `handleItemClick` ignores the right button, so the row is opened here instead. With several
  // nodes selected it stays shut and the selection is left as it is.
  const onContextMenu = () =>
    isStandalone && getState().selectedGroup.size === 0 && handleItemContainerClick();
  // Made once and placed by edition: before the text in a host, behind it when the outline stands
  // alone. Without a link it is `false`, which React draws as nothing.
  const link = hasFields(data.relatedUrl) && <ItemLink {...data} />;

  return (
    <div
      className={`outline__item${isWritten ? ' outline__item--edited' : ''}${isMenuOpen ? ' outline__item--menu' : ''}`}
    >
      {shouldShowFoldingIcon && <FoldingIcon id={id} isFolded={isFolded} />}
      {showNodeMenu && <NodeMenu id={id} isOpen={isMenuOpen} setOpen={changeNodeMenuStatus} />}
      <DragPoint isFolded={isFolded} depth={depth} />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: keys move between the texts. */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: see above. */}
      <div
        className="outline__content"
        onMouseDown={onText(event => handleItemClick(event, data))}
        onClick={onText(handleItemContainerClick)}
        onContextMenu={onText(onContextMenu)}
      >
        <div className="outline__row">
          {!isStandalone && link}
          {!isStandalone && data.icons?.map(icon => <NodeIcon key={icon} id={id} icon={icon} />)}
          {isWritten ? <NodeEditor data={data} /> : <NodeContent data={data} />}
          {isStandalone && link}
        </div>
        {!isStandalone && hasFields(data.relatedImage) && (
          <ItemImage data={data} isSelectImage={focus === 'image'} />
        )}
      </div>
    </div>
  );
});
