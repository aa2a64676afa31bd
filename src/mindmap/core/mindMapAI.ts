import * as ai from '../base/ai/aiEntries';
import { i18n } from './i18n';
import type { TreeLayout } from './TreeLayout';

const writerOf = (layout: TreeLayout): ai.AIWriter => ({
  mode: 'mindmap',
  configs: layout.configs,
  i18n,
  dispatch: (event, info) => layout.dispatch(event, info),
  target: () => layout.singleNode?.data.id,
  insert: (answer, source) => layout.changes.handleBatchNodesUpdate(answer, source),
});

/** Opens the dialog beside the toolbar's AI button; its answer becomes nodes below the selected one. */
export const openAIDialog = (layout: TreeLayout): void =>
  ai.openAIDialog(writerOf(layout), document.querySelector('.toolbar__node-ai'));

/** Has the AI go on from the text of the node that is being written. */
export const writeNodes = (layout: TreeLayout, text: string): void => ai.writeNodes(writerOf(layout), text);
