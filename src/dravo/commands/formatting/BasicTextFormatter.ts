import { runBrowserCommand } from '../../../common/dom/runBrowserCommand';
import { removeWithWrappers } from '../../base/dom/changeNodes';
import { zeroWidthSpace } from '../../base/dom/emptiness';
import { isBr, isElementNode, isList, isTextNode } from '../../base/dom/nodeKinds';
import { blockAncestor, textsIn } from '../../base/dom/walkNodes';
import type { StyleChange } from '../../base/editor/EditorContext';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { Mode } from '../../base/plugins/EditorMultiRange';
import { containerElement, selectRange } from '../../base/range/rangePoints';
import { withPendingStyles } from '../../base/styles/pendingStyles';
import { alignments, isAlignment } from './alignments';
import { formatNatively } from './formatNatively';

const COMMANDS = ['bold', 'italic', 'subscript', 'superscript', 'fontname', ...Object.keys(alignments)];

/** A line break right after a list becomes a line of its own, so that it can be aligned and written in. */
function repairListBoundary(range: Range): void {
  const { startContainer: parent, startOffset: at } = range;
  if (!range.collapsed || !isElementNode(parent)) return;
  const [before, br] = [parent.childNodes[at - 1], parent.childNodes[at]];
  if (!isList(before) || !isBr(br)) return;
  const line = document.createElement('div');
  br.before(line);
  line.append(br);
  const caret = document.createRange();
  caret.setStart(line, 0);
  selectRange(caret);
}

/** The browser has parted texts and elements around the new placeholder: the old one is found from the caret. */
function removeEarlierPlaceholder({ startContainer, startOffset }: Range): void {
  const texts = textsIn(blockAncestor(startContainer) ?? startContainer);
  const text = startOffset > 1 ? (startContainer as Text) : texts[texts.indexOf(startContainer as Text) - 1];
  const at = isTextNode(text)
    ? text.data.lastIndexOf(zeroWidthSpace, text === startContainer ? startOffset - 2 : undefined)
    : -1;
  if (at < 0) return;
  text.deleteData(at, 1);
  if (!text.length) removeWithWrappers(text);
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

  override execCommand(name: string, value?: string): unknown {
    const editor = this.editor!;
    editor.dispatchBeforeChange();
    if (isAlignment(name))
      return withPendingStyles(editor, range => ({
        result: true,
        styleOverride: this.format(name, value, range),
      }));
    editor.dispatchStyleChange(this.format(name, value, editor.getRange()!));
    return true;
  }

  /** Runs the browser's own command, mends what that leaves behind, and says what the toolbar shows now. */
  private format(name: string, value: string | undefined, given: Range): StyleChange {
    const editor = this.editor!;
    const before = editor.context.style.state[name];
    const started = given.cloneRange();
    formatNatively(editor, name, value);
    const range = editor.getRange();
    if (range) repairListBoundary(range);
    for (const element of editor.field.querySelectorAll<HTMLElement>('[style*="-webkit-text-size-adjust:"]'))
      element.style.removeProperty('-webkit-text-size-adjust');
    if (range?.collapsed && editor.inEditMode()) this.renewPlaceholder(range);
    if (started.collapsed && !editor.getRange()) selectRange(started);
    // Where a picture is all that the note has, the browser puts the caret outside.
    else if (range && !editor.field.contains(range.commonAncestorContainer)) editor.placeCursorAtEnd();
    if (!started.collapsed || isAlignment(name)) editor.dispatchChange();
    const change: Required<StyleChange> = { state: {}, value: {}, enabled: {} };
    if (isAlignment(name)) {
      const alignment = this.queryCommandValue(name);
      for (const each of Object.keys(alignments)) {
        change.state[each] = false;
        change.value[each] = alignment === 'none' ? 'left' : alignment;
      }
    }
    if (before !== undefined) change.state[name] = isAlignment(name) || !before;
    return change;
  }

  /** The character that holds an earlier choice at this caret gives way to one that holds the new one. */
  private renewPlaceholder(range: Range): void {
    const container = containerElement(range);
    const text = container.firstChild;
    if (!isTextNode(text)) return;
    if (text.data.includes(zeroWidthSpace)) {
      runBrowserCommand('insertText', zeroWidthSpace);
      const now = this.editor!.getRange();
      if (now) {
        removeEarlierPlaceholder(now);
        this.editor!.context.style.pendingNode = containerElement(now);
      }
    }
    container.normalize();
  }

  override queryCommandValue(name: string, options?: { quickAndDirty?: boolean }): unknown {
    if (name === 'fontname') {
      const font = document
        .queryCommandValue('fontName')
        .replace('-webkit-standard', this.editor!.config.defaults.richTextFont);
      return font.split(',')[0].replace(/["']/g, '');
    }
    if (!isAlignment(name)) return document.queryCommandState(name);
    if (options?.quickAndDirty) return 'none';
    const found = Object.keys(alignments).find(command => document.queryCommandState(command));
    return found ? alignments[found as keyof typeof alignments] : 'none';
  }
}
