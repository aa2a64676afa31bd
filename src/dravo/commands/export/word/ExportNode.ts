export interface Mark {
  type: string;
  attrs?: Record<string, string>;
}

export interface ExportAttributes {
  indent?: number;
  firstIndent?: number;
  textAlign?: string;
  imgAlign?: string;
  checked?: boolean;
  cols?: { width: number }[];
  colspan?: number;
  rowspan?: number;
  verticalAlign?: string;
  backgroundColor?: string;
  mime?: string;
  hash?: string;
  /** The picture in the note, as large as a person sees it. */
  shown?: Element;
  filename?: string;
}

/** The note on its way into a Word document. */
export interface ExportNode {
  type: string;
  attrs: ExportAttributes;
  content: ExportNode[];
  text?: string;
  marks?: Mark[];
  parent?: ExportNode;
  /** Of lists and their items: how deep they are nested. */
  listLevel?: number;
  /** Of cells: the first of a column of merged ones, or one below it. */
  merge?: 'start' | 'continued';
}

export const exportNode = (
  type: string,
  attrs: ExportAttributes = {},
  content: ExportNode[] = [],
): ExportNode => ({
  type,
  attrs,
  content,
});
