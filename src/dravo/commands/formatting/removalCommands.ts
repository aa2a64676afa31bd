import { isTextNode, isVqtable } from '../../base/dom/nodeKinds';
import { closest, textsIn } from '../../base/dom/walkNodes';
import type { Editor } from '../../base/editor/Editor';
import { Mode } from '../../base/plugins/EditorMultiRange';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { isWholeTable } from '../../base/range/covers';
import { normalize } from '../../base/range/normalize';
import { type RangePoint, selectFromInfo, selectRange } from '../../base/range/rangePoints';
import { isolate, wholeNodes } from './isolateSelection';
import { makePlainText } from './makePlainText';
import { removeFormatting, simplifyFormatting } from './stripFormatting';

/** Gives what stands in the node's place, in document order. */
type Transform = (node: Node, editor: Editor) => Node[];

/** A table stands for its frame, and what else the frame holds is no content. */
function asContent(node: Node): Node[] {
  const frame = closest(node, 'td, th, vq-table');
  if (!isVqtable(frame)) return [node];
  return node.contains(frame.querySelector('table')) ? [frame] : [];
}

/** A sign that the note lacks: it stands where a word is composed while the text around is written anew. */
function freeSign({ textContent }: Node): string {
  let code = 0xe000;
  while (textContent!.includes(String.fromCharCode(code))) code++;
  return String.fromCharCode(code);
}

function takeSign(sign: string, field: Node): RangePoint | undefined {
  const text = textsIn(field).find(({ data }) => data.includes(sign));
  if (!text) return;
  const offset = text.data.indexOf(sign);
  text.deleteData(offset, 1);
  return { container: text, offset };
}

/** Changes each selected node, and selects the outcome; or the whole note without a selection. */
function processFormattingOnSelection(editor: Editor, transform: Transform): true {
  const areCells = editor.multirange.isVisiting();
  const ranges = editor.multirange
    .takeAll()
    .filter(range => !range.collapsed && editor.field.contains(range.commonAncestorContainer));
  // Selected cells may be empty: that means nothing, not all.
  const isSelected = areCells || ranges.length > 0;
  const inCell = (range: Range) => [...range.commonAncestorContainer.childNodes];
  const nodes = isSelected
    ? ranges.flatMap(areCells ? inCell : range => wholeNodes(isolate(range)).flatMap(asContent))
    : [...editor.field.childNodes];
  const { startContainer: word, startOffset: offset } = editor.getRange() ?? document.createRange();
  // An input method goes on with its word, and would write all of it once more at the end.
  const isInWord =
    !isSelected && editor.context.isComposing && isTextNode(word) && editor.field.contains(word);
  const sign = isInWord && transform === makePlainText && freeSign(editor.field);
  if (sign) word.insertData(offset, sign);
  const results = nodes.flatMap(node => transform(node, editor)).filter(node => node.isConnected);
  const place = sign ? takeSign(sign, editor.field) : { container: word, offset };
  if (isInWord && place?.container.isConnected) selectFromInfo(place);
  // What nobody selected must not stay selected: the next letter would replace the note.
  else if (!isSelected) editor.selection.placeCursorAtEnd();
  else if (results.length && !areCells && !isWholeTable(editor.getRange())) {
    const changed = document.createRange();
    changed.setStartBefore(results[0]);
    changed.setEndAfter(results.at(-1)!);
    selectRange(normalize(changed));
  }
  return true;
}

/** Takes formatting away from the selection. */
class RemovalCommand extends SingleCommand {
  override readonly multiRangeMode = Mode.ALL;
  override readonly activeOnUneditableFields = true;
  override readonly changesNote = true;

  constructor(
    className: string,
    command: string,
    private readonly transform: Transform,
  ) {
    super(className, command);
  }

  /** Who writes in a title or a reply has nothing selected in the note, and doesn't mean all of it. */
  override execCommand(...command: [name: string, value?: unknown]): unknown {
    return !this.editor!.getFormField() && super.execCommand(...command);
  }

  override execCommandInternal(): boolean {
    const editor = this.editor!;
    if (!editor.inEditMode()) editor.enterEditMode({ range: true });
    return processFormattingOnSelection(editor, this.transform);
  }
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
}
