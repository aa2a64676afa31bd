import { Fragment, type Mark, type Node, type Schema } from 'prosemirror-model';
import { chipText, plainPieces } from '../text/chipText';

/** Splits inline content at its line breaks. */
export function linesOf(content: Fragment): Fragment[] {
  const lines: Node[][] = [[]];
  content.forEach(piece => {
    if (!piece.isText) lines[lines.length - 1].push(piece);
    piece.text?.split('\n').forEach((text, index) => {
      if (index) lines.push([]);
      if (text) lines[lines.length - 1].push(piece.type.schema.text(text, piece.marks));
    });
  });
  return lines.map(line => Fragment.fromArray(line));
}

/** The text blocks of a range, each with what it holds of the range. */
export function textBetween(doc: Node, from: number, to: number): { block: Node; content: Fragment }[] {
  const texts: { block: Node; content: Fragment }[] = [];
  doc.nodesBetween(from, to, (block, pos) => {
    if (!block.isTextblock) return true;
    const start = Math.max(from - pos - 1, 0);
    const end = Math.min(to - pos - 1, block.content.size);
    texts.push({ block, content: start < end ? block.content.cut(start, end) : Fragment.empty });
    return false;
  });
  return texts;
}

/** What lines say, as code holds it, with the marks that stay. */
export function codeOf(lines: readonly Fragment[], schema: Schema, keeps: (mark: Mark) => boolean): Node[] {
  return lines.flatMap((line, index) => {
    const texts = plainPieces(line.content).map(piece => piece.mark(piece.marks.filter(keeps)));
    return index ? [schema.text('\n'), ...texts] : texts;
  });
}

export const fitsIntoCode = (piece: Node) =>
  piece.isText || piece.type.name === 'todo' || chipText(piece) !== '';

/** Tables, pictures and files have no place among lines of text, nor has encrypted text in code: they would be lost. */
export function holdsMoreThanText(doc: Node, from: number, to: number, isForCode: boolean): boolean {
  let found = false;
  doc.nodesBetween(from, to, (node, pos) => {
    if (node.isInline) found ||= isForCode && !fitsIntoCode(node);
    else found ||= node.isLeaf || (node.type.spec.tableRole === 'table' && pos >= from);
    return !found;
  });
  return found;
}
