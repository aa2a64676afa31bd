import { MARK_TYPES } from '../../base/pageConstants';
import { blockTags } from '../../base/richText/blocks';
import type { RichTextEditor } from '../../base/richText/RichTextEditor';
import { isAlignment, toggleBlock, toggleMark } from '../../base/richText/richTextCommands';
import { whenComposed, whenMarkable } from '../../base/richText/typing/finishComposing';
import { store } from '../store';
import { type CoreCommand, layoutOf, readRecord, readText } from './CoreCommand';

/** Which text a command is for. */
const RichTextEditorType = { NODE_RICHTEXT: 1, NODE_REMARK_RICHTEXT: 2 } as const;

/** Formats the text that is open; a selected node's text is opened first, and formatted whole. */
const formatting =
  (
    apply: (editor: RichTextEditor, format: string, value: string) => void,
    whenReady = whenComposed,
  ): CoreCommand =>
  (core, given) => {
    const fields = readRecord(given);
    const { singleNode, editingNode, handler, template, life } = layoutOf(core);
    if (!fields || !singleNode) return false;
    const isForRemark = Number(fields.richTextEditorType) === RichTextEditorType.NODE_REMARK_RICHTEXT;
    if (isForRemark && !template.remarkEditorModal) return true;
    // A remark that the host has closed would open again, and take the format.
    if (!isForRemark && template.textBox.hasInterruptedRemark) template.textBox.leave();
    // Were the whole text selected again, the next letter of who is writing would replace it.
    if (!editingNode && !template.textBox.goOn()) {
      handler.handleNodeEditStart();
      template.textBox.handleSelectAllContent();
    }
    const editor = store.getState().richTextEditor ?? undefined;
    return whenReady({ editor, life }, () => {
      if (editor) apply(editor, readText(fields.format), readText(fields.value));
      handler.sendRichTextStatus();
      return true;
    });
  };

export const editNodeMark = formatting((editor, format, value) => {
  if (MARK_TYPES.some(type => type === format)) toggleMark(editor, format, value);
}, whenMarkable);

export const editNodeBlock = formatting((editor, _format, value) => {
  if (isAlignment(value) || Object.hasOwn(blockTags, value)) toggleBlock(editor, value);
});
