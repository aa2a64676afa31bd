/*
 * Switches the selection's list of one kind on or off, and tells which kind the selection is in.
 * The command's name gives the tag, and one answer, found before the first change, decides for the
 * range or for all visited cells alike. The change runs between the editor's two change notices,
 * with the caret's format kept around it.
 */
import { toggleListsInSelection } from '../../base/lists/editLists';
import { isSelectionInList } from '../../base/lists/listQueries';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { Mode } from '../../base/plugins/EditorMultiRange';
import { normalize } from '../../base/range/normalize';
import { selectRange } from '../../base/range/rangePoints';
import { itemAllowedInRange } from '../../base/structure/structureRules';

const kinds = { insertorderedlist: 'ol', insertunorderedlist: 'ul' } as const;

/** Bulleted and numbered lists. */
export class List extends BasePlugin {
  override readonly multiRangeMode = Mode.ALL;
  override readonly activeOnUneditableFields = true;
  override readonly changesNote = true;
  override readonly activeOnRangeOutsideOfEditor = false;

  constructor() {
    super('dravo.commands.List');
  }

  override isSupportedCommand(name: string): name is keyof typeof kinds {
    return Object.hasOwn(kinds, name);
  }

  override queryCommandEnabled(): boolean {
    const range = this.editor!.getRange();
    return Boolean(range && itemAllowedInRange('CMD_LIST', range));
  }

  override execCommand(name: keyof typeof kinds): unknown {
    const editor = this.editor!;
    const range = editor.getRange();
    if (!range) return false;
    const { multirange } = editor;
    const kind = kinds[name];
    // All cells get a list, or all lose it. Each for itself, they would only change places.
    const cells = multirange.isVisiting()
      ? multirange.takeAll().filter(cell => itemAllowedInRange('CMD_LIST', cell))
      : [];
    // One cell without this kind makes the answer false: of three cells with two in an 'ol', none
    // counts as being in the list. With no cell left after the filter, the current range decides.
    const isInList = (cells.length ? cells : [range]).every(each => isSelectionInList(each, kind));
    editor.dispatchBeforeChange();
    editor.caretFormat.keep(() => {
      for (const cell of cells) toggleListsInSelection(editor, isInList, kind, cell);
      if (cells.length) return;
      toggleListsInSelection(editor, isInList, kind);
      // The range is read anew, since the toggle may have rebuilt the lines that the earlier one
      // stood in.
      selectRange(normalize(editor.getRange()!));
    });
    editor.dispatchChange();
    editor.dispatchStyleChange();
    return true;
  }

  override queryCommandValue(_?: string, options?: { quickAndDirty?: boolean } | null): 'ol' | 'ul' | 'none' {
    const range = this.editor!.getRange();
    if (!range || !this.editor!.field.contains(range.commonAncestorContainer)) return 'none';
    // A range that only the field itself encloses is answered at once, without a look at its
    // lists.
    if (options?.quickAndDirty && range.commonAncestorContainer === this.editor!.field) return 'none';
    return (['ol', 'ul'] as const).find(kind => isSelectionInList(range, kind)) ?? 'none';
  }
}
