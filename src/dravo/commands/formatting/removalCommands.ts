import type { Editor } from '../../base/editor/Editor';
import { Mode } from '../../base/plugins/EditorMultiRange';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { normalize } from '../../base/range/normalize';
import { selectRange } from '../../base/range/rangePoints';
import { isolate, wholeNodes } from './isolateSelection';
import { makePlainText } from './makePlainText';
import { removeFormatting, simplifyFormatting } from './stripFormatting';

type Transform = (node: Node) => Node[];

const inOrder = (a: Node, b: Node) =>
  a.compareDocumentPosition(b) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1;

/** Changes each selected node, or the whole note without a selection, and selects the outcome. */
function processFormattingOnSelection(editor: Editor, transform: Transform, after?: () => void): boolean {
  const range = editor.getRange();
  const isSelected = Boolean(
    range && !range.collapsed && editor.field.contains(range.commonAncestorContainer),
  );
  // One of several selected ranges may be empty: that means nothing, not all.
  if (!isSelected && editor.multirange.isInvoking()) return false;
  const nodes = isSelected ? wholeNodes(isolate(range!)) : [...editor.field.childNodes];
  const results = nodes
    .flatMap(transform)
    .filter(node => node.isConnected)
    .sort(inOrder);
  if (results.length) {
    const changed = document.createRange();
    changed.setStartBefore(results[0]);
    changed.setEndAfter(results.at(-1)!);
    selectRange(normalize(changed));
  }
  after?.();
  if (!isSelected) editor.placeCursorAtEnd();
  return true;
}

/** Takes formatting away from the selection. */
class RemovalCommand extends SingleCommand {
  override readonly multiRangeMode = Mode.ALL;
  override readonly activeOnUneditableFields = true;

  constructor(
    className: string,
    command: string,
    private readonly transform: Transform,
  ) {
    super(className, command);
  }

  override execCommandInternal(): boolean {
    const editor = this.editor!;
    if (!editor.inEditMode()) editor.enterEditMode({ range: true });
    return !editor.readOnly && processFormattingOnSelection(editor, this.transform, () => this.finish());
  }

  protected finish(): void {}
}

export class RemoveFormat extends RemovalCommand {
  constructor() {
    super('RemoveFormat', 'removeformat', removeFormatting);
  }
}

export class SimpleText extends RemovalCommand {
  constructor() {
    super('SimpleText', 'simpletext', simplifyFormatting);
  }
}

export class PlainText extends RemovalCommand {
  constructor() {
    super('PlainText', 'plaintext', makePlainText);
  }

  protected override finish(): void {
    this.editor!.execCommand('fontname', this.editor!.config.defaults.plainTextFont);
  }
}
