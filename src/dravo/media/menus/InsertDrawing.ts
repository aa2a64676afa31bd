/*
 * Inserts drawings as uneditable elements and converts them between their edited and stored forms.
 * Saving replaces each element with a marked paragraph; loading turns marked lines back into
 * elements. Both directions rest on the same mark, so changing it would leave drawings in stored
 * notes as plain lines.
 */
import { isSeeminglyEmpty } from '../../base/dom/emptiness';
import { createParagraph } from '../../base/paragraphs/paragraph';
import { Mode } from '../../base/plugins/EditorMultiRange';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { setMetadata } from '../../base/styles/metadata';
import { insertBlock, isBlockAllowed } from '../../tables/normalizing/insertBlock';

/** A note has no element for a drawing: there it is an empty line with this mark. */
const mark = '-vq-magic-drawing';

function createDrawing(): HTMLElement {
  const drawing = document.createElement('magic-drawing');
  drawing.dataset.hook = 'magic-drawing';
  drawing.contentEditable = 'false';
  return drawing;
}

/** Puts an empty drawing into the note, and keeps it there through a save. */
export class InsertDrawing extends SingleCommand {
  override readonly multiRangeMode = Mode.ALL;
  override readonly activeOnRangeOutsideOfEditor = false;

  constructor() {
    super('InsertDrawing', 'insertdrawing');
  }

  override execCommandInternal(): boolean {
    const drawing = createDrawing();
    insertBlock(this.editor!, drawing);
    // The caret goes into whatever follows the drawing, which relies on the block insertion
    // leaving a node there.
    this.editor!.selection.selectStart(drawing.nextSibling!);
    return true;
  }

  override prepareContentsDom(content: DocumentFragment): void {
    // The mark completes the attribute name, giving data-vq-magic-drawing. A marked line that has
    // since got text stays a line, so the text isn't lost.
    for (const line of content.querySelectorAll(`div[data${mark}]`))
      if (isSeeminglyEmpty(line)) line.replaceWith(createDrawing());
  }

  override cleanContentsDom(copy: HTMLElement): void {
    // This list is fixed when queried, so replacing elements doesn't disturb the loop.
    for (const drawing of copy.querySelectorAll('magic-drawing')) {
      const line = createParagraph();
      setMetadata(line, mark, true);
      drawing.replaceWith(line);
    }
  }

  override queryCommandEnabled(): boolean {
    return isBlockAllowed(this.editor!);
  }
}
