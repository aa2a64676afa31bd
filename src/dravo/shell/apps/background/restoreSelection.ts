/*
 * Collapses a selection within the note to its end, then gives it back after a delay. With no
 * editor, no range, a mere caret or a range that reaches outside the field, it changes nothing and
 * still answers true.
 */
import { isRecord } from '../../../../common/data/isRecord';
import type { Editor } from '../../../base/editor/Editor';
import { RememberedSelection } from '../../../base/range/RememberedSelection';
import { fromInfo, selectRange } from '../../../base/range/rangePoints';
import type { BackgroundModule } from '../BackgroundApp';

/** Takes a selection away for a moment, so that the host's own menu doesn't open over it. */
export const restoreSelection: BackgroundModule = {
  execCommand(value, mediator) {
    const editor = mediator.getEditor('dravo') as Editor | undefined;
    const range = editor?.getRange();
    if (!editor || !range || range.collapsed || !editor.field.contains(range.commonAncestorContainer))
      return true;
    const selection = new RememberedSelection(editor);
    selection.keep(range);
    selectRange(fromInfo({ container: range.endContainer, offset: range.endOffset }));
    // `{ time: 200 }` waits 200 ms; a missing, zero or non-numeric time gives `NaN` or 0, and so
    // 500.
    const time = Number(isRecord(value) && value.time) || 500;
    editor.life.setTimeout(() => selection.giveBack(), time);
    return true;
  },
};
