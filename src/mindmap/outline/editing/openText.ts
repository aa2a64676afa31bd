import { debounce } from '../../../common/timing/debounce';
import type { RichTextEditor, RichTextValue } from '../../base/richText/RichTextEditor';
import type { MindMapRoot } from '../../base/tree/treeRecord';
import { changeTextStatus, updateEditor, updateNodeContent } from '../store/actions';
import { appStore } from '../store/appStore';
import { changeNode } from '../tree/treeEdits';

interface OpenText {
  nodeId: string;
  editor: RichTextEditor;
  /** The markup that the tree holds for this text, as the editor writes it. */
  stored: string;
}

let open: OpenText | undefined;

/** The host saves what `getData` answers: it must hear of a text before its writing ends. */
const reportWriting = debounce(
  () => {
    if (writtenText()) appStore.getState().eventManager?.dispatch('updated');
  },
  1000,
  { maxWait: 10_000 },
);

export function openText(nodeId: string, editor: RichTextEditor): void {
  open = { nodeId, editor, stored: editor.serializing().html };
  const { onChange } = editor;
  editor.onChange = options => {
    onChange(options);
    if (open?.editor !== editor || editor.operations.every(({ type }) => type === 'set_selection')) return;
    if (!appStore.getState().hasWrittenText) appStore.dispatch(changeTextStatus(true));
    reportWriting();
  };
  appStore.dispatch(updateEditor(editor));
}

/** What has been written since the tree last heard of it. */
export function writtenText(): (RichTextValue & { nodeId: string }) | undefined {
  if (!open) return;
  const { editor, nodeId, stored } = open;
  const content = editor.serializing();
  return content.html === stored ? undefined : { nodeId, ...content };
}

/** Puts what has been written into the tree: before each change of the tree, so that a step back finds it. */
export function storeText(undoable = true): void {
  const written = writtenText();
  if (!open || !written) return;
  open.stored = written.html;
  appStore.dispatch(changeTextStatus(false));
  const { nodeId, ...content } = written;
  appStore.dispatch(updateNodeContent(nodeId, content, undoable));
}

/** The tree has changed behind the editor: its text no longer counts. */
export function dropText(): void {
  if (!open) return;
  open = undefined;
  appStore.dispatch(changeTextStatus(false));
  appStore.dispatch(updateEditor(undefined));
}

export function closeText(editor: RichTextEditor): void {
  if (open?.editor !== editor) return;
  storeText();
  dropText();
}

/** The tree as it would be if writing ended now. */
export function treeWithWrittenText(): MindMapRoot {
  const { data } = appStore.getState();
  const written = writtenText();
  if (!written) return data;
  const { nodeId, plain: name, html } = written;
  return changeNode(data, nodeId, node => ({ ...node, name, html }));
}
