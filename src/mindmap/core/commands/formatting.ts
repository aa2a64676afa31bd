import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import { toggleBlock, toggleMark } from '../../base/richText/richTextCommands';
import { getRichtextStatus } from '../../base/richText/richTextStatus';
import { store } from '../store';
import { type CoreCommand, layoutOf, toRecord } from './CoreCommand';

/** Which text a command is for. */
export const RichTextEditorType = { NODE_RICHTEXT: 1, NODE_REMARK_RICHTEXT: 2 } as const;

interface Format {
  format: string;
  value?: string;
  richTextEditorType?: number | string;
}

/** Formats the text that is open; a selected node's text is opened first, and formatted whole. */
const formatting =
  (apply: (editor: RichTextEditor, format: Format) => void): CoreCommand =>
  (core, value) => {
    const format: Format | undefined = toRecord(value);
    const layout = layoutOf(core);
    if (!format || !layout.singleNode) return false;
    const type = Number(format.richTextEditorType ?? RichTextEditorType.NODE_RICHTEXT);
    if (!layout.editingNode && type === RichTextEditorType.NODE_RICHTEXT)
      layout.handler.handleNodeEditStart();

    const run = () => {
      const { richTextEditor } = store.getState();
      if (!richTextEditor) return false;
      apply(richTextEditor, format);
      layout.dispatch('richTextStatus', getRichtextStatus(richTextEditor));
      return true;
    };
    // The text box mounts its editor, then selects the text, in turns of their own.
    const wait = (turns: number) =>
      setTimeout(() => {
        const { richTextEditor } = store.getState();
        const isReady = richTextEditor?.selection;
        if (isReady || turns === 0) run();
        else wait(turns - 1);
      }, 10);
    wait(20);
    return true;
  };

export const editNodeMark = formatting((editor, { format, value }) => toggleMark(editor, format, value));

export const editNodeBlock = formatting((editor, { value = '' }) => toggleBlock(editor, value));
