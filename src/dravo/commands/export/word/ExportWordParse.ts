/*
 * Turns the tree of export nodes into the XML of a Word document and its relationships. The walk
 * is recursive: list links each node to its parent, node chooses the writer by type, and the
 * writers call list again for their children. Paragraphs, lists and code lines depend on those
 * parent links to know where they stand. Links and pictures register themselves in the parser's
 * relationships on the way and put the id they get into the text.
 */
import { imageExtension as getImageType } from '../../../../common/word/pictureRun';
import { properties, property, shading } from '../../../../common/word/properties';
import { checkBoxRuns, hyperlink } from '../../../../common/word/runs';
import { continueSpans, tableHead } from '../../../../common/word/tables';
import {
  type Relationship,
  relate,
  wordRelationshipsPart,
} from '../../../../common/word/wordRelationshipsPart';
import { xml } from '../../../../common/word/xml';
import { type ExportNode, exportNode } from './ExportNode';
import { documentFileContent, room } from './wordFrame';
import { notePictureRun, pictureAlignment } from './wordPicture';
import { textRun } from './wordRuns';

/** What Word can show. */
const pictureTypes = ['png', 'jpg', 'jpeg', 'gif', 'webp'];

const codeGround = 'fbfaf8';
const side = (name: string) =>
  xml(`w:${name}`, { 'w:val': 'thick', 'w:sz': 8, 'w:space': 15, 'w:color': codeGround });
const codeFrame = properties('pPr', [
  property('pBdr', {}, ['top', 'left', 'bottom', 'right'].map(side).join('')),
  property('shd', { val: 'clear', color: 'auto', fill: codeGround }),
]);
/**
 * A horizontal rule is an empty paragraph that shows nothing but its bottom border.
 */
const rule = xml(
  'w:p',
  {},
  properties('pPr', [
    property('pBdr', {}, xml('w:bottom', { 'w:val': 'thick', 'w:sz': 8, 'w:space': 1, 'w:color': 'e6e6e6' })),
    property('spacing', { before: 200, after: 200, line: 0, lineRule: 'auto' }),
  ]),
);

const listTypes = ['ul', 'ol', 'li'];
const numberings: Record<string, number> = { ul: 1, ol: 2 };

/** A code block is one paragraph, whatever lists its lines stand in. */
const isInCode = ({ parent }: ExportNode): boolean =>
  parent !== undefined && (parent.type === 'codeblock' || isInCode(parent));

const lineBreak = '<w:r><w:br/></w:r>';

function paragraphProperties(node: ExportNode): string {
  const { parent, attrs } = node;
  const { indent, firstIndent, textAlign } = attrs;
  // Only a paragraph directly inside an item is numbered, and the list around that item decides
  // between bullets and numbers.
  const numbering = parent?.type === 'li' ? numberings[parent.parent?.type ?? ''] : undefined;
  // Items of a top list have listLevel 1, which gives level 0; a list placed directly in another
  // list gives its items 2, so level 1. Word knows the levels 0 to 8, hence the limits.
  const level = Math.min(Math.max((parent?.listLevel ?? 1) - 1, 0), 8);
  // An item's further paragraphs have no number of their own.
  const isFirst = parent?.content?.find(({ type }) => type === 'p') === node;
  // Indents are in twentieths of a point: a further paragraph at level 1 moves in by 420 * 2 =
  // 840, or 42 points. Word has no alignment called "justify", so such a paragraph gets none.
  return properties('pPr', [
    numbering !== undefined &&
      (isFirst
        ? property('numPr', {}, xml('w:ilvl', { 'w:val': level }) + xml('w:numId', { 'w:val': numbering }))
        : property('ind', { left: 420 * (level + 1) })),
    parent?.type === 'td' && property('pStyle', { val: 'tablepar' }),
    Boolean(indent) && property('ind', { leftChars: 100 * indent!, left: 210 * indent! }),
    Boolean(firstIndent) &&
      property('ind', { firstLineChars: 100 * firstIndent!, firstLine: 210 * firstIndent! }),
    Boolean(textAlign) && textAlign !== 'justify' && property('jc', { val: textAlign }),
  ]);
}

function cellProperties({ attrs, merge }: ExportNode): string {
  const { colspan = 1, verticalAlign, backgroundColor } = attrs;
  // CSS says "middle" where Word says "center".
  const align = verticalAlign === 'middle' ? 'center' : verticalAlign;
  // A vMerge without a value means that the cell continues the one above; "restart" begins a new
  // merged cell.
  return properties('tcPr', [
    property('tcW', { w: 3800, type: 'dxa' }),
    colspan > 1 && property('gridSpan', { val: colspan }),
    merge && property('vMerge', merge === 'start' ? { val: 'restart' } : {}),
    shading(backgroundColor),
    ['top', 'center', 'bottom'].includes(align ?? '') && property('vAlign', { val: align }),
  ]);
}

/** Writes the two texts of which the host makes a Word document. */
export class ExportWordParse {
  private readonly relationships: Relationship[] = [];

  parse(nodes: ExportNode[]): { document: string; _rels: string } {
    // The body has to be written first, because writing it is what fills the relationships.
    const body = this.list(nodes);
    return { document: documentFileContent(body), _rels: wordRelationshipsPart(this.relationships) };
  }

  private list(nodes: ExportNode[], parent?: ExportNode): string {
    return nodes
      .map((node, at) => {
        // Set before the node is written, since its writer looks upwards for lists, cells and code
        // blocks.
        node.parent = parent;
        return this.node(node, nodes[at + 1]);
      })
      .join('');
  }

  private node(node: ExportNode, next?: ExportNode): string {
    const { type, attrs, content } = node;
    if (type === 'text') return this.text(node, !next);
    if (type === 'p') {
      const runs = this.list(content, node);
      // Word paragraphs can't be nested, so a line of code gives only its runs to the one
      // paragraph of the block.
      if (!isInCode(node)) return xml('w:p', {}, paragraphProperties(node), runs);
      // A last text ends its line itself.
      return content.at(-1)?.type === 'text' ? runs : runs + lineBreak;
    }
    if (listTypes.includes(type)) {
      const isNested = listTypes.includes(node.parent?.type ?? '');
      // Lists and items both count as a step. A list in a table cell starts again at 0, as its
      // parent is no list.
      node.listLevel = isNested ? (node.parent!.listLevel ?? 0) + 1 : 0;
      return this.list(content, node);
    }
    if (type === 'br') return lineBreak;
    if (type === 'crypt') return '<w:r><w:t>******</w:t></w:r>';
    if (type === 'todo') return checkBoxRuns(attrs.checked);
    // Word treats neighbouring paragraphs with the same borders as one group and would draw a
    // single line, so an empty paragraph parts two rules.
    if (type === 'hr') return next?.type === 'hr' ? `${rule}<w:p/>` : rule;
    if (type === 'codeblock') return xml('w:p', {}, codeFrame, this.list(content, node));
    if (type === 'img') return this.picture(node);
    if (type === 'table') return this.table(node);
    if (type === 'tr') return xml('w:tr', {}, this.list(content, node));
    // Whatever has no line above is written as a table cell, so a new type of node needs its own
    // case before this.
    return this.cell(node);
  }

  private text(node: ExportNode, isLast: boolean): string {
    const { text, marks = [] } = node;
    // In code the last text of a line carries the break inside its own run; the paragraph adds one
    // only when it ends with something else.
    const after = isLast && isInCode(node) ? '<w:br/>' : '';
    const href = marks.find(({ type }) => type === 'link')?.attrs?.href;
    if (!href) return textRun(text, marks, { after });
    return hyperlink(
      relate(this.relationships, 'hyperlink', href),
      textRun(text, marks, { isLink: true, after }),
    );
  }

  private picture(node: ExportNode): string {
    const { attrs, parent } = node;
    const extension = getImageType(attrs.mime);
    // Leaving before relate keeps a picture that isn't written out of the relationships too.
    if (!pictureTypes.includes(extension)) return '';
    // A PNG with the hash "ab12" points to media/ab12.png.
    const id = relate(this.relationships, 'image', `media/${attrs.hash}.${extension}`);
    const run = notePictureRun(id, this.relationships.length, attrs);
    if (isInCode(node)) return run;
    if (parent?.type === 'li') return xml('w:p', {}, run);
    return `<w:p/>${xml('w:p', {}, properties('pPr', [pictureAlignment(attrs) || null]), run)}`;
  }

  private table(node: ExportNode): string {
    const rows = node.content;
    // Word wants a cell in each row that a merged one covers, so a rowspan becomes a starting cell
    // with content and empty continued cells below it.
    const cells = continueSpans(
      rows.map(row => row.content),
      {
        start: (cell): ExportNode => ({ ...cell, merge: 'start' }),
        continued: (colspan): ExportNode => ({ ...exportNode('td', { colspan }), merge: 'continued' }),
      },
    );
    // This changes the rows of the given tree, so writing the same tree again would start from the
    // added cells. ExportWord reads a new tree for each query.
    for (const [index, row] of rows.entries()) row.content = cells[index];
    const head = tableHead(
      (node.attrs.cols ?? []).map(({ width }) => width),
      room,
    );
    // The empty paragraph keeps two tables in a row from growing together, and ends the cell
    // properly when the table is nested in one.
    return `${xml('w:tbl', {}, head, this.list(rows, node))}<w:p/>`;
  }

  /** Word refuses a cell that doesn't end with a paragraph. */
  private cell(node: ExportNode): string {
    // A file or an empty list writes nothing.
    const content = this.list(node.content, node) || this.list([exportNode('p')], node);
    const end = node.content.at(-1)?.type === 'hr' ? '<w:p/>' : '';
    return xml('w:tc', {}, cellProperties(node), content, end);
  }
}
