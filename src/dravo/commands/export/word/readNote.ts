/*
 * Walks the rendered note recursively and builds the tree of nodes that the export works from. The
 * reader sends each child to its text or element handling, and passes the marks and placing
 * gathered so far down as arguments. What the steps share is the paragraph being filled: inline
 * content goes on in it, while blocks, table cells and pictures end it. Computed styles decide
 * what is bold, hidden or coloured, so the note has to be attached to the page while it is read.
 */
import { isFollowedByContent, zeroWidthSpace } from '../../../base/dom/emptiness';
import { showsBlanks } from '../../../base/dom/mendBlanks';
import { isBlockNode, isElementNode, isHr, isTextNode } from '../../../base/dom/nodeKinds';
import type { ResourceDict } from '../../../base/editor/EditorContext';
import { type ExportAttributes, type ExportNode, exportNode, type Mark } from './ExportNode';
import { marksOf, placeOf } from './formatOf';

/** Of a column that says nothing of its width. */
const usualColumn = 130;

/** The inner mark of a kind wins over those around it. */
const merged = (own: Mark[], around: Mark[]) => [
  ...own,
  ...around.filter(({ type }) => !own.some(mark => mark.type === type)),
];

/** Whether blanks and line feeds of the text show. Beside a block they only lay the markup out. */
const isAsWritten = (text: Text) =>
  ![text.previousSibling, text.nextSibling].some(isBlockNode) && showsBlanks(text.parentElement!);

/** Elsewhere the line feeds and tabs that lay markup out show as one blank, or as none beside another. */
function asShown(data: string, before?: ExportNode): string {
  // A run that holds a tab or line feed becomes one blank, so "a \n   b" gives "a b". Runs of
  // plain blanks stay as they are.
  const text = data.replace(/ *[\t\r\n][ \t\r\n]*/g, ' ');
  const isApart = before && before.type !== 'br' && !before.text?.endsWith(' ');
  // Only a leading blank that came from layout can go: "\n  foo" after "bar " gives "foo", while
  // after "bar" it gives " foo". At the start of a paragraph or after a line break it goes too.
  return isApart || !/^ *[\t\r\n]/.test(data) ? text : text.slice(1);
}

function hashOf(image: HTMLElement, resources: Record<string, ResourceDict>): string | undefined {
  const { hash, url = '' } = image.dataset;
  // A missing value that was written into a data attribute turns into the word "undefined", which
  // must not pass for a hash.
  if (hash && hash !== 'undefined') return hash;
  if (!url.startsWith('vq-resource')) return;
  // The part after the last colon is swapped for 0 to find the entry: "vq-resource:x:3" looks up
  // "vq-resource:x:0".
  return resources[`${url.slice(0, url.lastIndexOf(':'))}:0`]?.hash ?? undefined;
}

/** Walks the note as it is shown, since only there its styles are known. */
class NoteReader {
  /**
   * Null means that the next inline content starts a paragraph. Whoever begins a new container has
   * to reset it, or text would land in a paragraph that hangs elsewhere in the tree.
   */
  private line: ExportNode | null = null;

  constructor(
    private readonly resources: Record<string, ResourceDict>,
    private readonly shown: ReadonlyMap<Element, Element>,
  ) {}

  read(parent: Node, into: ExportNode, marks: Mark[], attrs: ExportAttributes): void {
    for (const node of parent.childNodes) {
      if (isTextNode(node)) this.text(node, into, marks, attrs);
      else if (isElementNode(node)) this.element(node, into, marks, attrs);
    }
  }

  /** The paragraph that is being filled, or a new one. */
  private openLine(into: ExportNode, attrs: ExportAttributes): ExportNode {
    // The placing counts only when the paragraph is opened; later pieces join it whatever theirs
    // is. It is put into the tree at once and filled afterwards.
    if (!this.line) {
      this.line = exportNode('p', attrs);
      into.content.push(this.line);
    }
    return this.line;
  }

  private text(node: Text, into: ExportNode, marks: Mark[], attrs: ExportAttributes): void {
    const data = node.data.replaceAll(zeroWidthSpace, '');
    const keepsLayout = /^\s|[\t\n]/.test(data) && isAsWritten(node);
    // White space between blocks is no line. The wide blanks that set a Chinese paragraph in are text.
    if (!data || !(this.line || keepsLayout || /[^ \t\r\n\f]/.test(data))) return;
    const { content } = this.openLine(into, attrs);
    // Where line feeds show, each becomes a break: "a\n\nb" gives a, br, br, b, and the empty
    // piece between adds no text.
    const texts = keepsLayout ? data.split('\n') : [asShown(data, content.at(-1))];
    for (const [at, text] of texts.entries()) {
      if (at) content.push(exportNode('br'));
      if (text) content.push({ ...exportNode('text'), text, marks });
    }
  }

  private element(element: HTMLElement, into: ExportNode, around: Mark[], outer: ExportAttributes): void {
    if (getComputedStyle(element).display === 'none') return;
    // These two kinds are tested before the plain picture, since an encrypted passage is an img as
    // well and would otherwise be taken for one.
    if (element.matches('img.vq-crypt')) this.openLine(into, outer).content.push(exportNode('crypt'));
    else if (element.matches('.vq-todo')) {
      const checked = element.getAttribute('checked') === 'true';
      this.openLine(into, outer).content.push(exportNode('todo', { checked }));
    } else if (element.matches('img')) this.image(element, into, outer);
    else if (element.matches('br')) {
      // The last one only keeps its line open.
      if (isFollowedByContent(element)) this.openLine(into, outer).content.push(exportNode('br'));
    } else if (!isBlockNode(element)) this.read(element, into, merged(marksOf(element), around), outer);
    else this.block(element, into, merged(marksOf(element), around), { ...outer, ...placeOf(element) });
  }

  private block(element: HTMLElement, into: ExportNode, marks: Mark[], attrs: ExportAttributes): void {
    // Reset before and after, so that text on either side of the block doesn't run into it:
    // "a<div>b</div>c" gives three paragraphs.
    this.line = null;
    const isRule: boolean = isHr(element);
    if (isRule) into.content.push(exportNode('hr'));
    else if (element.matches('table')) this.table(element as HTMLTableElement, into, marks, attrs);
    else {
      const type = element.matches('.vq-code') ? 'codeblock' : element.localName;
      const isKept = ['codeblock', 'ul', 'ol', 'li'].includes(type);
      // Code blocks, lists and list items get a node of their own. Other blocks leave none: their
      // content goes straight into the surrounding node, and only their marks and placing live on
      // in it.
      const node = isKept ? exportNode(type, attrs) : into;
      if (isKept) into.content.push(node);
      this.read(element, node, marks, attrs);
    }
    this.line = null;
  }

  private table(table: HTMLTableElement, into: ExportNode, marks: Mark[], attrs: ExportAttributes): void {
    // Only the table's own columns count, not those of a table nested in a cell.
    const columns = [...table.querySelectorAll<HTMLElement>(':scope > colgroup > col')];
    const cols = columns.map(({ style }) => ({ width: Number.parseFloat(style.width) || usualColumn }));
    const count = Math.max(0, ...[...table.rows].map(row => row.cells.length));
    // Rows may have more cells than there are columns declared. One column of 200 and a row of
    // three cells give widths of 200, 130 and 130.
    while (cols.length < count) cols.push({ width: usualColumn });
    const rows = [...table.rows].map(row => {
      const cells = [...row.cells].map(cell => {
        const { verticalAlign, backgroundColor } = cell.style;
        const node = exportNode('td', {
          colspan: cell.colSpan,
          rowspan: cell.rowSpan,
          verticalAlign,
          backgroundColor,
        });
        // Without this, the text of a cell would go on in the last paragraph of the cell before
        // it.
        this.line = null;
        // The indent from around the table is not handed on to the paragraphs in its cells;
        // alignment and first-line indent are. A cell's own placing wins over both.
        const { indent: _, ...inCell } = attrs;
        this.read(cell, node, merged(marksOf(cell), marks), { ...inCell, ...placeOf(cell) });
        return node;
      });
      return exportNode('tr', {}, cells);
    });
    into.content.push(exportNode('table', { cols }, rows));
  }

  /** A picture stands between paragraphs. */
  private image(image: HTMLElement, into: ExportNode, attrs: ExportAttributes): void {
    const hash = hashOf(image, this.resources);
    // A picture without a known hash is left out, and the open paragraph goes on as if it weren't
    // there.
    if (!hash) return;
    this.line = null;
    const { type: mime, filename } = image.dataset;
    const shown = this.shown.get(image);
    into.content.push(exportNode('img', { ...attrs, ...placeOf(image), mime, shown, filename, hash }));
  }
}

export function readNote(
  note: HTMLElement,
  resources: Record<string, ResourceDict>,
  shown: ReadonlyMap<Element, Element>,
): ExportNode[] {
  // The root only collects: callers get its content, which is empty for an empty note.
  const root = exportNode('root');
  new NoteReader(resources, shown).read(note, root, [], {});
  return root.content;
}
