/*
 * Reads the line height that a text carries in the `style` of an `abbr` mark, and tells which
 * paragraphs take one.
 */
import type { Mark, Node } from 'prosemirror-model';
import { hasRole } from '../schema/nodeRoles';

/**
 * Takes a bare number closed by a semicolon: `line-height: 1.5;` gives `1.5`, but `line-height:
 * 1.5em;` gives nothing.
 */
const lineHeightStyle = /line-height: ?(\d+(?:\.\d+)?);/;

function lineHeightOf({ type, attrs }: Mark): string | null {
  const isLineHeight = type.name === 'abbr' && attrs.lang === 'lineHeight';
  return (isLineHeight && lineHeightStyle.exec(attrs.style ?? '')?.[1]) || null;
}

export function isLineHeightMark(mark: Mark): boolean {
  return lineHeightOf(mark) !== null;
}

export function findLineHeightMark(marks: readonly Mark[]): Mark | null | undefined {
  // Null says that there was no list of marks to look through, undefined that none in it fits.
  return Array.isArray(marks) ? marks.find(isLineHeightMark) : null;
}

/** Whether a text has a line height of its own, the height, and its mark. */
export function lineHeightOfText(
  node: Node | null | undefined,
): [has: boolean, height: string | null, mark?: Mark | null] {
  if (!node?.isText) return [false, null];
  const mark = findLineHeightMark(node.marks);
  return mark ? [true, lineHeightOf(mark), mark] : [false, null, null];
}

export function takesLineHeight(node: Node, parent: Node | null | undefined): boolean {
  return node.type.name === 'p' && hasRole(parent, 'note', 'box', 'item');
}
