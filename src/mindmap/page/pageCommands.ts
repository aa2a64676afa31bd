/*
 * Carries out the host's commands on the page, looked up by name in pageCommands. Values that may
 * come as JSON text pass through toRecord, and most entries then call the loaded core, doing
 * nothing while there is none. Links and images are written through onceWritable, which holds them
 * until the page can be written to. Images and base urls also update the page's own lists, which
 * readContent draws on in part when a later tree arrives.
 */
import { withoutNulls } from '../../common/data/withoutNulls';
import { parseJson } from '../../common/text/parseJson';
import { addressRuns } from '../../common/trust/addresses';
import { noteLives } from '../base/noteLives';
import { isMobile } from '../base/platform';
import { setNodeImageUrl } from '../base/tree/treeImages';
import type { BaseUrl, MindMapResource, MindMapRoot, RelatedUrl } from '../base/tree/treeRecord';
import { readTreeOfNote } from '../base/tree/treeStorage';
import type { MindMapPage } from './MindMapPage';

/** Hosts send a record as it is, or as its JSON text. */
type Sent<Value> = Value | string | undefined;

/**
 * The type is asserted, not checked: parsed text of another shape passes as Value.
 */
const toRecord = <Value>(value: Sent<Value>): Value | undefined =>
  withoutNulls(typeof value === 'string' ? parseJson<Value>(value) : value);

/**
 * Image urls are filled in from the resources that the page knows at this moment. Undefined means
 * no markup came, and the callers then leave the shown tree alone.
 */
function readContent(page: MindMapPage, value: Sent<{ content?: string }>): MindMapRoot | undefined {
  const markup = toRecord(value)?.content;
  return markup ? setNodeImageUrl(readTreeOfNote(markup), page.resourcesMap) : undefined;
}

/** During a search or a snapshot, and while the host's own dialog locks the page, the core would drop it. */
function onceWritable(page: MindMapPage, change: () => void): void {
  if (page.canWrite) {
    change();
    return;
  }
  // The life is taken once, so the listener and the timer belong to the note that was current when
  // the wait began.
  const life = noteLives.current;
  const stop = life.access.onChange(() => {
    // Unsubscribes first, so that one command is not run twice. The timer then asks canWrite
    // again, and if the page is still locked, a new wait begins.
    stop();
    life.setTimeout(() => onceWritable(page, change));
  });
}

function createLink(page: MindMapPage, value: Sent<RelatedUrl>): void {
  const link = toRecord(value);
  if (!link || addressRuns(link.url)) return;
  // Read before the wait, because another node may be selected by the time the change runs.
  const { editNodeId } = page;
  onceWritable(page, () => page.editorDelegator?.handleNodeLinkChange(editNodeId, JSON.stringify(link)));
}

/**
 * An image from the host goes to the node that asked for it, also if one has moved on meanwhile. A phone's app has
 * a button of its own for images, and none says that its dialog was cancelled: there the selected node comes first.
 */
const imageTarget = ({ configs, editNodeId, pictureNodeId }: MindMapPage) =>
  isMobile(configs?.platform) ? (editNodeId ?? pictureNodeId) : (pictureNodeId ?? editNodeId);

/**
 * Only the first resource of the list is used; an empty list does nothing.
 */
function addImage(page: MindMapPage, value: Sent<MindMapResource[]>): void {
  const resource = toRecord(value)?.[0];
  if (!resource) return;
  const { hash, url, baseUrl, width = 0, height = 0 } = resource;
  const core = page.editorDelegator;
  // The core gets the base url before the image that may need it.
  if (baseUrl) core?.setResourceBaseUrlList?.(JSON.stringify([{ hash, baseUrl }]));
  page.resourcesMap[hash] = resource;
  page.resourceBaseUrlList.push({ hash, baseUrl });
  // Wider than 400 shrinks to 300 with the proportions kept: 800 by 600 becomes 300 by 225. A
  // width of exactly 400 stays, whatever the height.
  const [resizeWidth, resizeHeight] = width > 400 ? [300, (300 * height) / width] : [width, height];
  const image = { hash, url, width, height, resizeWidth, resizeHeight };
  // Settled before the wait: pictureNodeId is cleared below at once, even if the change is still
  // held back.
  const target = imageTarget(page);
  onceWritable(page, () => page.editorDelegator?.handleNodeImageChange(target, JSON.stringify(image)));
  page.pictureNodeId = undefined;
}

function setBaseUrls(page: MindMapPage, value: Sent<BaseUrl[]>): void {
  const list: BaseUrl[] = toRecord(value) ?? [];
  // The first list is copied, so later pushes don't grow the host's array. After that, a hash
  // already listed keeps its first entry.
  if (page.resourceBaseUrlList.length === 0) page.resourceBaseUrlList = [...list];
  else
    for (const entry of list)
      if (!page.resourceBaseUrlList.some(({ hash }) => hash === entry.hash))
        page.resourceBaseUrlList.push(entry);
  // Passes on the empty value itself if nothing was sent, which differs from a list that was sent
  // empty.
  page.checkShareEnabled(value && list);
}

/** What the page does itself; the loaded core's own commands come before these. */
export const pageCommands = {
  // Ignores the sent value and hands over the margin that configs holds.
  margin: ({ configs, editorDelegator }) => configs && editorDelegator?.changeMargin?.(configs.margin),
  'content.active': (page, active: boolean) =>
    page.editorDelegator?.execCommand('changereadonlystatus', !active),
  'rte.content'(page, value: Sent<{ content?: string }>) {
    const tree = readContent(page, value);
    if (tree) page.replaceTreeOnceWritable(tree);
  },
  // Replaces the tree at once, where 'rte.content' leaves it to the page to wait.
  content(page, value: Sent<{ content?: string }>) {
    const tree = readContent(page, value);
    if (tree) page.replaceTree(tree);
  },
  createlink: createLink,
  createlinkbymenu: page => page.editorDelegator?.createLinkByMenu(),
  unlink: page => page.editorDelegator?.unlink(page.editNodeId),
  resources: addImage,
  // The core takes the flag as text, 'true' or 'false'.
  darkmode: (page, dark: unknown) => page.editorDelegator?.switchTheme(String(dark)),
  editNode: page => page.editorDelegator?.editNode?.(),
  addCildNode: page => page.editorDelegator?.addCildNode?.(),
  addSiblingNode: page => page.editorDelegator?.addSiblingNode?.(),
  deleteChildNode: page => page.editorDelegator?.deleteNode(),
  zoomin: page => page.editorDelegator?.zoomIn?.(),
  zoomout: page => page.editorDelegator?.zoomOut?.(),
  zoomactual: page => page.editorDelegator?.zoomReset?.(),
  entercallback: page => page.editorDelegator?.enterCallback?.(),
  undo: page => page.editorDelegator?.undo(),
  redo: page => page.editorDelegator?.redo(),
  snapshotStart: (page, value: Sent<{ title?: string }>) =>
    page.editorDelegator?.snapshotStart(toRecord(value) ?? {}),
  snapshotFinish: page => page.editorDelegator?.snapshotFinish(),
  setResourcesBaseUrlList: setBaseUrls,
} satisfies Record<string, (page: MindMapPage, value: never) => void>;
