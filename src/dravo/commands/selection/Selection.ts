/*
 * Reading the value describes the live range by node paths and offsets, and keeps that place in
 * `told`; executing the command turns such a description back into a range. If the host returns
 * the very place it was told last and realtime holds a selection for it, the held selection is
 * used, because the paths may have shifted meanwhile.
 */
import { nodeAt, pathOf } from '../../base/dom/walkNodes';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { fromInfo } from '../../base/range/rangePoints';

/** The selection as the host keeps it: each node by its path from the note. */
export interface SelectionInfo {
  startNode: number[];
  startOffset: number;
  endNode: number[];
  endOffset: number;
  collapsed?: boolean;
}

/**
 * Leaves out `collapsed`, so the host may drop that flag and the place still matches. Text is
 * compared because two equal path arrays are different objects.
 */
const placeOf = ({ startNode, startOffset, endNode, endOffset }: SelectionInfo) =>
  JSON.stringify([startNode, startOffset, endNode, endOffset]);

export class Selection extends SingleCommand {
  /** In a shared note: what the host heard last. Others may write before the place until it comes back. */
  private told?: { place: string; select?: () => void };

  constructor() {
    super('Selection', 'selection');
  }

  override execCommand(_: string, info: SelectionInfo): boolean {
    const editor = this.editor!;
    // Whatever throws while the place is resolved or restored is logged and becomes false.
    try {
      if (this.told?.select && placeOf(info) === this.told.place) {
        this.told.select();
        return true;
      }
      const start = { container: nodeAt(editor.field, info.startNode), offset: info.startOffset };
      editor.restoreRange(
        fromInfo(start, { container: nodeAt(editor.field, info.endNode), offset: info.endOffset }),
      );
      return true;
    } catch (error) {
      this.log.warning('could not restore the range');
      this.log.fine(error);
      return false;
    }
  }

  override queryCommandValue(): SelectionInfo | '' {
    const range = this.editor!.getRange();
    if (!range) return '';
    const { startContainer, startOffset, endContainer, endOffset, collapsed } = range;
    const info = {
      startNode: pathOf(startContainer),
      startOffset,
      endNode: pathOf(endContainer),
      endOffset,
      collapsed,
    };
    // Without realtime `select` stays undefined, and `execCommand` goes by the paths.
    this.told = { place: placeOf(info), select: this.editor!.realtime?.holdSelection() };
    return info;
  }
}
