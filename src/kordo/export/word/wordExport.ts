import type { Node } from 'prosemirror-model';
import { type WordExportParts, wordRelationshipsPart } from '../../../common/word/wordRelationshipsPart';
import { boxKindOf } from '../../base/blocks/boxKinds';
import { codeLinesAt } from '../../base/blocks/codeLines';
import { isListKind } from '../../base/lists/lists';
import type { ExportNode } from './exportNode';
import { wordBodyWalker } from './wordBodyWalker';
import {
  contentTypesPart,
  type OwnNumbering,
  packageRelationshipsPart,
  wordDocumentPart,
  wordFontTablePart,
  wordNumberingPart,
  wordStylesPart,
} from './wordFixedParts';

/** A picture of the document: a resource of the note, or its own data in base64. */
interface WordMedia {
  path: string;
  hash?: string;
  data?: string;
}

export interface WordExport {
  /** The document's files by their path in the package. */
  parts: Record<string, string>;
  media: WordMedia[];
}

/** The numbering instances that are there for the four kinds of lists. */
const fixedInstances = 4;

/** The page's element for the block at a position. */
type ElementAt = (pos: number) => globalThis.Node | null;

class NoteCopy {
  readonly nodes: ExportNode[];
  readonly numbering: OwnNumbering[] = [];
  private smartTables = 0;
  private hasNumbers = false;

  /** A copy to write from, which knows its code, its smart tables and by what each ordered list counts. */
  constructor(
    doc: Node,
    private readonly elementAt: ElementAt,
  ) {
    this.nodes = structuredClone(doc.toJSON().content ?? []);
    doc.forEach((node, pos, index) => {
      this.add(this.nodes[index], node, pos);
    });
  }

  /** `around` is the list that the node stands in, `depth` how deep that is nested. */
  private add(copy: ExportNode, node: Node, pos: number, around?: ExportNode, depth = 0): void {
    const { name } = node.type;
    copy.look = boxKindOf(name)?.toWord(node.attrs);
    if (isPicture(copy)) copy.shown = pictureIn(this.elementAt(pos));
    if (name === 'codeblock') copy.codeLines = codeLinesAt(pos, node);
    if (name === 'smarttable') copy.index = this.smartTables++;
    if (name === 'ol') copy.numId = around?.type === 'ol' ? around.numId : this.numberingOf(node, depth);
    const isList = isListKind(name);
    node.forEach((child, offset, index) => {
      const inner = copy.content?.[index];
      if (inner) this.add(inner, child, pos + 1 + offset, isList ? copy : undefined, isList ? depth + 1 : 0);
    });
  }

  /** The first list counts as its kind does; each one after it begins anew. */
  private numberingOf({ attrs }: Node, offset: number): number | undefined {
    const start = Number.parseInt(attrs.start, 10) || 1;
    const isFirst = !this.hasNumbers;
    this.hasNumbers = true;
    if (isFirst && offset === 0 && start === 1) return;
    const numId = fixedInstances + 1 + this.numbering.length;
    this.numbering.push({ numId, offset, start });
    return numId;
  }
}

const pictureIn = (element: globalThis.Node | null): Element | null =>
  element instanceof HTMLImageElement
    ? element
    : element instanceof Element
      ? element.querySelector('img[data-url]')
      : null;

const isPicture = ({ type }: ExportNode) => type === 'image' || type === 'img';

function picturesIn(nodes: readonly ExportNode[]): ExportNode[] {
  return nodes.flatMap(node => (isPicture(node) ? [node] : picturesIn(node.content ?? [])));
}

/** Where the data of the document's pictures is: relationships stand in the order of the pictures. */
function mediaOf(nodes: readonly ExportNode[], { relsArray }: WordExportParts): WordMedia[] {
  const written = picturesIn(nodes).filter(
    ({ attrs }) => attrs?.state === 'loaded' || isEmbedded(attrs?.src),
  );
  const targets = relsArray.filter(({ type }) => type === 'image').map(({ target }) => target);
  const media = targets.map((target, index) => {
    const { hash, src } = written[index].attrs ?? {};
    const path = `word/${target}`;
    return isEmbedded(src) ? { path, data: src.slice(src.indexOf(',') + 1) } : { path, hash };
  });
  // A picture may show more than once.
  return [...new Map(media.map(one => [one.path, one])).values()];
}

const isEmbedded = (src: unknown): src is string =>
  typeof src === 'string' && /^data:image\/[^,]*;base64,/.test(src);

/** The note as the parts of a Word document, which the host puts into a file with the pictures. */
export function wordExport(doc: Node, elementAt: ElementAt = () => null): WordExport {
  const { nodes, numbering } = new NoteCopy(doc, elementAt);
  const parts: WordExportParts = { bodyContent: '', relsArray: [] };
  const body = wordBodyWalker(nodes, parts);
  const media = mediaOf(nodes, parts);
  const extensions = [...new Set(media.map(({ path }) => path.slice(path.lastIndexOf('.') + 1)))];
  return {
    parts: {
      '[Content_Types].xml': contentTypesPart(extensions),
      '_rels/.rels': packageRelationshipsPart(),
      'word/document.xml': wordDocumentPart(body),
      'word/_rels/document.xml.rels': wordRelationshipsPart(parts.relsArray),
      'word/styles.xml': wordStylesPart(),
      'word/numbering.xml': wordNumberingPart(numbering),
      'word/fontTable.xml': wordFontTablePart(),
    },
    media,
  };
}
