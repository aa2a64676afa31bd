import type { Node } from 'prosemirror-model';
import { formatDateMarkupText } from '../dates/formatDateMarkupText';

/** What a chip in a line says, for places that hold plain text only. */
export function chipText({ type, attrs }: Node): string {
  if (type.name === 'date') return attrs.timestamp ? formatDateMarkupText(attrs.timestamp, attrs.type) : '';
  if (type.name === 'membercapsule') return attrs.name ?? '';
  return type.name === 'capsuletext' ? (attrs.title ?? '') : '';
}

/** A line as plain text nodes, that of its chips included. */
export const plainPieces = (line: readonly Node[]): Node[] =>
  line.flatMap(piece => {
    const text = piece.text ?? chipText(piece);
    return text ? piece.type.schema.text(text, piece.marks) : [];
  });
