/*
 * A command that inserts an empty `magic-drawing` element as a block at the selection. It is
 * enabled only where `isBlockAllowed` permits a block, and inserting relies on the editor being
 * set.
 */
import { Mode } from '../../base/plugins/EditorMultiRange';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { insertBlock, isBlockAllowed } from '../tables/normalizing/insertBlock';

/** Puts an empty drawing into the note. */
export class InsertDrawing extends SingleCommand {
  override readonly multiRangeMode = Mode.ALL;
  override readonly activeOnRangeOutsideOfEditor = false;

  constructor() {
    super('InsertDrawing', 'insertdrawing');
  }

  override execCommandInternal(): boolean {
    const drawing = document.createElement('magic-drawing');
    drawing.dataset.hook = 'magic-drawing';
    insertBlock(this.editor!, drawing);
    return true;
  }

  override queryCommandEnabled(): boolean {
    return isBlockAllowed(this.editor!);
  }
}
