import type { Editor } from '../../base/editor/Editor';

/** A service whose links can be shown as cards. */
export interface RichlinkProvider {
  name: string;
  canDecorate(href: string): boolean;
  decorate(anchor: HTMLAnchorElement, editor: Editor): void;
  /** The link that takes the card's place in the note. */
  undecorate(card: HTMLElement): HTMLElement;
  /** The page has other colours. */
  redraw(card: HTMLElement, editor: Editor): void;
  /** Each answers true for an event that it took. */
  handleClick(card: HTMLElement, event: MouseEvent, editor: Editor): boolean;
  handleMouseMove(card: HTMLElement, event: MouseEvent, editor: Editor): boolean;
  handleMouseOut(card: HTMLElement, event: MouseEvent, editor: Editor): boolean;
}
