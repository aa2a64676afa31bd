import type { Node } from 'prosemirror-model';
import type { EditorView, ViewMutationRecord } from 'prosemirror-view';

/** The paragraph view as those see it who draw marked passages around it. */
export interface MarkedParagraph {
  readonly dom: HTMLElement;
  readonly contentDOM: HTMLElement;
  readonly view: EditorView;
  readonly node: Node;
  readonly getPos: () => number | undefined;
}

/** What a paragraph with a marker summary has besides its text. */
export interface MarkerDressing {
  /** After each change of the paragraph. */
  update(): void;
  ignoresMutation(mutation: ViewMutationRecord): boolean;
  destroy(): void;
}

/** Set by the feature that knows marked passages. */
export const markerParagraphs: { dress?: (paragraph: MarkedParagraph) => MarkerDressing } = {};
