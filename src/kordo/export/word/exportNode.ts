import type { Attrs } from 'prosemirror-model';
import type { WordBoxLook } from '../../base/blocks/boxKinds';
import type { CodeFragment } from '../../base/blocks/codeLines';

/** A node of the document's JSON form, with what the export adds to it on its way. */
export interface ExportNode {
  type: string;
  attrs?: Attrs;
  content?: ExportNode[];
  marks?: { type: string; attrs?: Attrs }[];
  text?: string;
  parent?: ExportNode;
  /** Of boxes: how their paragraphs look. */
  look?: WordBoxLook;
  /** Of lists and their items: how deep they are nested. */
  listLevel?: number;
  /** Of ordered lists: the numbering instance that they count by. */
  numId?: number;
  /** Of code blocks: their lines, in colours. */
  codeLines?: CodeFragment[][];
  /** Of smart tables: which one it is on the page. */
  index?: number;
  /** Of pictures: the element that shows this one. */
  shown?: Element | null;
  /** Of cells: how wide they are on paper. */
  paperWidth?: number;
  /** Of cells: the first of a column of merged cells, or one below it. */
  mergeStart?: boolean;
  merge?: boolean;
}
