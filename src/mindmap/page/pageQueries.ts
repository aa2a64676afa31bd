/*
 * Answers the host's questions about the page by name, each with a string or with undefined when
 * there is nothing to tell. Most answers are read from the loaded core or the page without
 * changing them. Asking for the content is different: saveContent also marks the tree as saved.
 */
import { addressRuns } from '../../common/trust/addresses';
import { noteChanges } from '../base/noteChanges';
import { getHashProperty } from '../base/tree/treeImages';
import { generateVqmlWithData } from '../base/tree/treeStorage';
import type { MindMapPage } from './MindMapPage';

/**
 * The tree is fetched once, so what is marked as saved is the same tree that is written out.
 * Without a tree nothing is marked.
 */
function saveContent(page: MindMapPage): string | undefined {
  const tree = page.getTree();
  if (!tree) return;
  const picture = page.mode === 'mindmap' ? page.editorDelegator?.getContentDataUrl?.() : '';
  page.saved(tree);
  noteChanges.saved();
  return JSON.stringify({ value: generateVqmlWithData(tree, picture), success: true });
}

function resources(page: MindMapPage): string {
  const tree = page.getTree();
  // The number in a reference is the place in the full hash list, so gaps remain: if the second of
  // three hashes is unknown, the answer holds resource-0 and resource-2. Object.hasOwn keeps
  // inherited names such as 'toString' from matching.
  const found = (tree ? getHashProperty(tree) : []).flatMap((hash, i) =>
    hash && Object.hasOwn(page.resourcesMap, hash)
      ? [{ ...page.resourcesMap[hash], reference: `resource-${i}` }]
      : [],
  );
  return JSON.stringify(found);
}

function linkOfNode(page: MindMapPage): string | undefined {
  const link = page.editorDelegator?.getNodeLink(page.editNodeId);
  // The link is JSON text, parsed only for the test and returned unchanged.
  return link && !addressRuns(JSON.parse(link).url) ? link : undefined;
}

const counts = { words: 1, charsWithoutSpaces: 1, charsWithSpaces: 1, paragraphs: 1, lines: 1 };

export const pageQueries = {
  stats({ configs, canWrite }) {
    if (!configs) return;
    return JSON.stringify({
      isEmpty: false,
      isDirty: false,
      isReadyOnly: !canWrite,
      isEditable: canWrite,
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
  createlink: linkOfNode,
  currentstate: page => page.editorDelegator?.getRightClickState(),
  // Without the guard, a missing core would be answered with the text 'undefined'.
  nodeincludelink: ({ editorDelegator: core }) => core && String(core.nodeIncludeLink()),
  copy: page => page.editorDelegator?.handleCopy() as string | undefined,
  exportimage: page => page.editorDelegator?.exportImage(),
  rootnodetitle: page => page.editorDelegator?.getRootNodeTitle(),
  mode: page => page.mode,
  resources,
} satisfies Record<string, (page: MindMapPage) => string | undefined>;
