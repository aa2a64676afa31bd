import { parseJson } from '../../common/text/parseJson';
import { getHashProperty } from '../base/tree/treeImages';
import type { BaseUrl, MindMapResource, MindMapRoot } from '../base/tree/treeRecord';
import { generateVqmlWithData, retrieveDataFromVqml } from '../base/tree/treeStorage';
import type { MindMapPage } from './MindMapPage';

const toRecord = (value: any) => (typeof value === 'string' ? parseJson(value) : value);
const toJsonText = (value: unknown) => (typeof value === 'string' ? value : JSON.stringify(value));

function showContent(page: MindMapPage, markup: string): void {
  const tree = retrieveDataFromVqml(markup).data as MindMapRoot;
  page.previousData = JSON.stringify(tree);
  page.editorDelegator?.update(tree);
}

/** An image from the host goes to the node that asked for it. */
function addImage(page: MindMapPage, value: unknown): void {
  const resource: MindMapResource | undefined = toRecord(value)?.[0];
  if (!resource) return;
  const { hash, url, baseUrl, width = 0, height = 0 } = resource;
  const core = page.editorDelegator;
  if (baseUrl) core?.setResourceBaseUrlList?.(JSON.stringify([{ hash, baseUrl }]));
  page.resourcesMap[hash] = resource;
  page.resourceBaseUrlList.push({ hash, baseUrl });
  const [resizeWidth, resizeHeight] = width > 400 ? [300, (300 * height) / width] : [width, height];
  const image = { hash, url, width, height, resizeWidth, resizeHeight };
  core?.handleNodeImageChange(page.editNodeId, JSON.stringify(image));
}

function setBaseUrls(page: MindMapPage, value: BaseUrl[] | string): void {
  const list: BaseUrl[] = toRecord(value) ?? [];
  if (page.resourceBaseUrlList.length === 0) page.resourceBaseUrlList = [...list];
  else
    for (const entry of list)
      if (!page.resourceBaseUrlList.some(({ hash }) => hash === entry.hash))
        page.resourceBaseUrlList.push(entry);
  page.checkShareEnabled(value);
}

/** What the page does itself; the loaded core's own commands come before these. */
export const pageCommands: { readonly [name: string]: (page: MindMapPage, value: any) => void } = {
  margin(page, value = { note: { top: 0 } }) {
    if (page.configs) page.configs.margin = value;
    page.editorDelegator?.changeMargin?.(value);
  },
  'content.active'(page, active: boolean) {
    page.editorDelegator?.execCommand('changereadonlystatus', !active);
    if (page.configs) page.configs.readonly = !active;
  },
  'rte.content'(page, value) {
    const { content } = toRecord(value) ?? {};
    if (content && page.configs?.readonly === false) showContent(page, content);
  },
  content: (page, value) => showContent(page, toRecord(value).content),
  createlink: (page, link) => page.editorDelegator?.handleNodeLinkChange(page.editNodeId, toJsonText(link)),
  createlinkbymenu: page => page.editorDelegator?.createLinkByMenu(),
  unlink: page => page.editorDelegator?.unlink(page.editNodeId),
  resources: addImage,
  darkmode: (page, dark) => page.editorDelegator?.switchTheme(String(dark)),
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
  snapshotStart: (page, value) => page.editorDelegator?.snapshotStart(value ?? {}),
  snapshotFinish: page => page.editorDelegator?.snapshotFinish(),
  setResourcesBaseUrlList: setBaseUrls,
};

function saveContent(page: MindMapPage): string | undefined {
  const core = page.editorDelegator;
  const tree = core?.getData();
  // A core that isn't ready holds nothing that may replace the note.
  if (!core || !tree || !('id' in tree)) return;
  page.previousData = JSON.stringify(tree);
  const picture = page.mode === 'mindmap' ? core.getContentDataUrl?.() : '';
  return JSON.stringify({ value: generateVqmlWithData(tree as MindMapRoot, picture), success: true });
}

function resources(page: MindMapPage): string {
  const tree = page.editorDelegator?.getData();
  const found = (tree ? getHashProperty(tree as MindMapRoot) : []).flatMap((hash, i) =>
    hash && Object.hasOwn(page.resourcesMap, hash)
      ? [{ ...page.resourcesMap[hash], reference: `resource-${i}` }]
      : [],
  );
  return JSON.stringify(found);
}

const counts = { words: 1, charsWithoutSpaces: 1, charsWithSpaces: 1, paragraphs: 1, lines: 1 };

export const pageQueries: { readonly [name: string]: (page: MindMapPage) => string | undefined } = {
  stats({ configs }) {
    if (!configs) return;
    return JSON.stringify({
      isEmpty: false,
      isDirty: false,
      isReadyOnly: configs.readonly,
      isEditable: !configs.readonly,
      hasFocus: false,
      todo: 0,
      link: 0,
      firstLine: configs.data?.name ?? '',
      selection: null,
    });
  },
  count: () => JSON.stringify(counts),
  'rte.content': saveContent,
  content: saveContent,
  createlink: page => page.editorDelegator?.getNodeLink(page.editNodeId) ?? undefined,
  currentstate: page => page.editorDelegator?.getRightClickState(),
  nodeincludelink: page => page.editorDelegator?.nodeIncludeLink(),
  copy: page => page.editorDelegator?.handleCopy() as string | undefined,
  exportimage: page => page.editorDelegator?.exportImage(),
  rootnodetitle: page => page.editorDelegator?.getRootNodeTitle(),
  mode: page => page.mode,
  resources,
};
