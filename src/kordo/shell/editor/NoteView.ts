import { EditorView } from 'prosemirror-view';

declare module 'prosemirror-view' {
  interface EditorProps<P> {
    /** Something inside a block that is put away is about to be measured. */
    onFarBlockAsked?(this: P, view: EditorView, block: Element): void;
  }
}

/** Far blocks of a very long note aren't laid out. Who asks this view for a place in one gets it back first. */
export class NoteView extends EditorView {
  override domAtPos(pos: number, side?: number): { node: Node; offset: number } {
    const point = super.domAtPos(pos, side);
    this.askFor(point.node);
    return point;
  }

  override nodeDOM(pos: number): Node | null {
    const node = super.nodeDOM(pos);
    // The block itself has its place and size all the time.
    this.askFor(node?.parentNode);
    return node;
  }

  override coordsAtPos(pos: number, side?: number): ReturnType<EditorView['coordsAtPos']> {
    this.domAtPos(pos, side);
    return super.coordsAtPos(pos, side);
  }

  private askFor(node: Node | null | undefined): void {
    const block = (node instanceof Element ? node : node?.parentElement)?.closest('[data-far]');
    if (block) this.someProp('onFarBlockAsked', tell => tell(this, block));
  }
}
