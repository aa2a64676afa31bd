/*
 * Carries out and reports the simple text formats and the alignment of paragraphs. Toggles and the
 * font go through the shared selection formatting, while alignment changes the blocks and tells of
 * the change itself. A toggle first asks for its present state and then sets the opposite, so the
 * query decides what the command does.
 */
import { isBr, isElementNode, isList } from '../../base/dom/nodeKinds';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { Mode } from '../../base/plugins/EditorMultiRange';
import { selectFromInfo } from '../../base/range/rangePoints';
import { alignments, isAlignment } from './alignments';
import { alignSelection, formatSelection, isFormatOn, selectedAlignment } from './formatSelection';

const toggles = ['bold', 'italic', 'subscript', 'superscript'] as const;
type Toggle = (typeof toggles)[number];
type Command = Toggle | 'fontname' | keyof typeof alignments;

const COMMANDS: readonly string[] = [...toggles, 'fontname', ...Object.keys(alignments)];

/** A line break right after a list becomes a line of its own, so that it can be aligned and written in. */
function repairListBoundary(range: Range): void {
  // Acts only on a caret that stands directly between a list and a line break, as child offsets of
  // their parent.
  const { startContainer: parent, startOffset: at } = range;
  if (!range.collapsed || !isElementNode(parent)) return;
  const [before, br] = [parent.childNodes[at - 1], parent.childNodes[at]];
  if (!isList(before) || !isBr(br)) return;
  const line = document.createElement('div');
  // The new line takes the break's place first and then takes the break in; the other way round
  // there would be no place left to mark.
  br.before(line);
  line.append(br);
  // The caret moves into the new line, so that the alignment that follows applies to it.
  selectFromInfo({ container: line, offset: 0 });
}

/** Bold, italic, sub- and superscript, the font, and how paragraphs are aligned. */
export class BasicTextFormatter extends BasePlugin {
  override readonly multiRangeMode = Mode.ALL;
  override readonly activeOnUneditableFields = true;
  override readonly changesNote = true;
  override readonly activeOnRangeOutsideOfEditor = false;

  constructor() {
    super('dravo.commands.BasicTextFormatter');
  }

  override isSupportedCommand(name: string): boolean {
    return COMMANDS.includes(name);
  }

  override queryCommandEnabled(): boolean {
    return Boolean(this.editor!.getRange());
  }

  override execCommand(name: Command, value?: string): true {
    const editor = this.editor!;
    if (isAlignment(name)) {
      // Comes before the repair, which already changes the note.
      editor.dispatchBeforeChange();
      repairListBoundary(editor.getRange()!);
      alignSelection(editor, alignments[name]);
      editor.dispatchChange();
    } else if (name === 'fontname') formatSelection(editor, name, value ?? '');
    else formatSelection(editor, name, !this.queryCommandValue(name));
    editor.dispatchStyleChange();
    return true;
  }

  override queryCommandValue(name: string, options?: { quickAndDirty?: boolean } | null): unknown {
    const { caretFormat, config } = this.editor!;
    if (name === 'fontname') {
      // A font chosen at the caret wins over what the browser reports. The browser's placeholder
      // name is replaced by the configured default.
      const font = (caretFormat.chosen(name) ?? document.queryCommandValue('fontName')).replace(
        '-webkit-standard',
        config.defaults.richTextFont,
      );
      // Only the first family is told, without quotes: '"Open Sans", sans-serif' gives Open Sans.
      return font.split(',')[0].replace(/["']/g, '');
    }
    if (!isAlignment(name)) return isFormatOn(this.editor!, name as Toggle);
    // The quick answer skips looking through the selected paragraphs.
    return options?.quickAndDirty ? 'none' : selectedAlignment(this.editor!);
  }
}
