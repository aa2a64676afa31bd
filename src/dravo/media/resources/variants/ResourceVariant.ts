import type { Editor } from '../../../base/editor/Editor';
import type { EditorContext, ResourceDict } from '../../../base/editor/EditorContext';
import type { ResourceProps } from '../ResourceProps';

/** What differs between the hosts in how they show a note's files, and hand them on. */
export interface ResourceVariant {
  isImage(type: string): boolean;
  findResourcesInClientHtml(root: ParentNode): Element[];
  findResourcesInClipboardHtml(root: ParentNode, context: EditorContext): Element[];
  /** The bare element for a resource; the slug's marks come later. */
  createSlug(props: ResourceProps, editor: Editor): HTMLElement;
  /** The record that an element of the client's own HTML carries. */
  dictFromElement(element: Element): ResourceDict | undefined;
  dictFromClipboardElement(element: Element, context: EditorContext): ResourceDict | undefined;
  formatForExport(markup: string): string;
  /** Null: the client's HTML has no place for it. */
  convertSlugToClientElement(slug: HTMLElement): HTMLElement | null;
  applyPDFStyles(slug: HTMLElement): void;
  /** Without saved ones it gives copies of the embedded documents there; with them it puts them back. */
  toggleObjectsInRange(range: Range, saved?: Element[]): Element[] | false;
  /** True: the column that holds the slug has another width now. */
  fixSlugInTableDimensions(slug: HTMLElement, editor: Editor): boolean;
  fixResourceInTableDimensions?(editor: Editor): boolean;
  /** Tiles ask for room whenever they are drawn, not only when they are inserted. */
  fitsDrawnTiles?: boolean;
}
