/*
 * Works out the paragraph properties of a block from its own attributes and from what it stands
 * in: a list item, a box, a bar or a table cell. Each aspect gives a property or null, and
 * `wordParagraphProperties` gathers them into one `w:pPr`. Parent links, list levels and spacing
 * attributes have to be on the nodes before this is called.
 */
import { type Property, properties, property, shading } from '../../../common/word/properties';
import { xml } from '../../../common/word/xml';
import type { ExportNode } from './exportNode';

/** Where a paragraph stands in a box that several of them share. */
export type BoxPosition = 'top' | 'middle' | 'bottom' | undefined;

/**
 * Sides stand in the order that the schema sets for borders: top, left, bottom, right. Paragraphs
 * inside the box leave out the edges where they meet, so no lines cross it.
 */
const sidesAt = {
  top: ['top', 'left', 'right'],
  middle: ['left', 'right'],
  bottom: ['left', 'bottom', 'right'],
};

export function wordBoxBorders(color = 'E9E7E7', position?: BoxPosition): Property {
  const sides = position ? sidesAt[position] : ['top', 'left', 'bottom', 'right'];
  const border = (side: string) =>
    xml(`w:${side}`, { 'w:val': 'thick', 'w:sz': 8, 'w:space': 15, 'w:color': color });
  return property('pBdr', {}, sides.map(border).join(''));
}

/** Lines in 240ths of one. */
const lineHeight = (factor: unknown): Property | null => {
  // A missing or unreadable factor gives NaN, which fails the comparison and so sets nothing; 1.5
  // gives 360.
  const line = Math.round(240 * Number(factor));
  return line > 0 ? property('spacing', { line, lineRule: 'auto' }) : null;
};

/**
 * Says the distance twice, in hundredths of a line and in twentieths of a point, with 312 to a
 * line: 0.5 lines give 50 and 156.
 */
const space = (side: 'before' | 'after', lines: unknown): Property | null => {
  const count = Number(lines);
  return count > 0
    ? property('spacing', { [`${side}Lines`]: Math.round(100 * count), [side]: Math.round(312 * count) })
    : null;
};

const withoutLineHeight = ['h', 'hr', 'image', 'img'];

export function wordSpacing({ type, attrs = {} }: ExportNode, kind?: 'codeblock'): (Property | null)[] {
  const { exportLineHeight, beforeSpacing, afterSpacing } = attrs;
  return [
    kind === 'codeblock' || withoutLineHeight.includes(type) ? null : lineHeight(exportLineHeight),
    space('before', beforeSpacing),
    space('after', afterSpacing),
  ];
}

/**
 * The level counts from 0, and `numId` names an instance of the numbering part.
 */
export const wordNumbering = (level: number, numId: number): Property =>
  property('numPr', {}, xml('w:ilvl', { 'w:val': level }) + xml('w:numId', { 'w:val': numId }));

/** What a list level sets its text in by, as the numbering part has it. */
export const levelIndent = (level: number) => 420 * (level + 1);

function listProperties(node: ExportNode): Property | null {
  const { parent: item } = node;
  const list = item?.type === 'li' ? item.parent : undefined;
  if (!item || !list) return null;
  // The numbering part has no level beyond 8, so deeper items stay on that one.
  const level = Math.min(item.listLevel ?? 0, 8);
  // An item's further paragraphs have no number of their own.
  const first = item.content?.find(block => !isLeftOut(block));
  // The search gets no further than this node, as a paragraph that is left out isn't written. The
  // indent puts further paragraphs under the text of the first: 840 on level 1.
  if (first !== node) return property('ind', { left: levelIndent(level) });
  if (list.type === 'ul') return wordNumbering(level, 1);
  // Instance 2 is the shared one for ordered lists; a list that counts for itself brings its own.
  if (list.type === 'ol') return wordNumbering(level, list.numId ?? 2);
  return list.type === 'todolist' ? wordNumbering(level, item.attrs?.checked ? 4 : 3) : null;
}

/** An empty paragraph beside others in a list item isn't written. */
export function isLeftOut({ type, content, parent }: ExportNode): boolean {
  // An empty paragraph alone in its item stays, so that the item keeps its mark. Since
  // `listProperties` asks this too, the mark moves on to the first paragraph that is written.
  const isEmpty = (type === 'p' || type === 'h') && !content?.length;
  return isEmpty && parent?.type === 'li' && (parent.content?.length ?? 0) > 1;
}

/**
 * The first match wins: a bar, then a frame, then a table cell. A cell's alignment is handed down
 * to its paragraphs, since the cell can't hold it itself.
 */
function containerProperties({ parent }: ExportNode, position: BoxPosition): (Property | null)[] {
  const { barColor, frameColor } = parent?.look ?? {};
  if (barColor) {
    const line = xml('w:left', { 'w:val': 'thick', 'w:sz': 18, 'w:space': 10, 'w:color': barColor });
    return [property('pBdr', {}, line)];
  }
  if (frameColor) return [wordBoxBorders(frameColor, position), shading(frameColor)];
  if (parent?.type !== 'td') return [];
  const { textAlign } = parent.attrs ?? {};
  return [property('pStyle', { val: 'tablepar' }), alignment(textAlign)];
}

const alignments: { readonly [textAlign: string]: string } = {
  left: 'left',
  start: 'left',
  center: 'center',
  right: 'right',
  end: 'right',
};

/**
 * A value that isn't in the table, or none, leaves the alignment unset.
 */
export const alignment = (textAlign: unknown): Property | null => {
  const val = alignments[String(textAlign)];
  return val ? property('jc', { val }) : null;
};

/**
 * Paragraphs beside a bar and summaries get no spacing. In a frame, the space before goes to the
 * top paragraph and the space after to the bottom one, while one without a position gets both.
 */
function spacingOf(node: ExportNode, position: BoxPosition): (Property | null)[] {
  const { parent, attrs = {} } = node;
  if (parent?.look?.barColor || attrs.summary) return [];
  if (!parent?.look?.frameColor) return wordSpacing(node);
  return [
    lineHeight(attrs.exportLineHeight),
    position === 'top' || !position ? space('before', attrs.beforeSpacing) : null,
    position === 'bottom' || !position ? space('after', attrs.afterSpacing) : null,
  ];
}

/** A line height that the writer gave the paragraph itself. */
function ownLineHeight({ content }: ExportNode): Property | null {
  // Just the first inline node is looked at, and there the style of its `abbr` mark.
  const style = content?.[0]?.marks?.find(({ type }) => type === 'abbr')?.attrs?.style;
  const factor = /line-height:\s*([\d.]+)/.exec(style ?? '')?.[1];
  // Factors up to 0.5 count as a single line: "0.5" gives 240, and "1.8" gives 432.
  return factor ? lineHeight(Number(factor) <= 0.5 ? 1 : factor) : null;
}

/** How a paragraph or heading looks and stands. */
export function wordParagraphProperties(node: ExportNode, position?: BoxPosition): string {
  const { level, indent, textAlign } = node.attrs ?? {};
  const isFramed = node.parent?.look?.frameColor;
  // A missing or unreadable indent is 0 and sets nothing. Two steps give 200 hundredths of a
  // character and 420 twentieths of a point. In a frame they move the first line alone, because a
  // left indent would shift the border with the text.
  const steps = Number(indent) || 0;
  return properties('pPr', [
    listProperties(node),
    ...containerProperties(node, position),
    level ? property('pStyle', { val: level }) : null,
    steps > 0 &&
      (isFramed
        ? property('ind', { firstLineChars: 100 * steps, firstLine: 210 * steps })
        : property('ind', { leftChars: 100 * steps, left: 210 * steps })),
    alignment(textAlign),
    ...spacingOf(node, position),
    ownLineHeight(node),
  ]);
}
