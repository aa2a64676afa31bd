import { EditorView } from 'prosemirror-view';
import { isAtEnd, isAtStart } from '../../base/document/places';
import { missingZoom, noteZoom } from '../../base/geometry/domGeometry';

declare module 'prosemirror-view' {
  interface EditorProps<P> {
    /** Something inside a block that is put away is about to be measured. */
    onFarBlockAsked?(this: P, view: EditorView, block: Element): void;
  }
}

const finders = ['caretPositionFromPoint', 'caretRangeFromPoint', 'elementFromPoint'] as const;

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

  /**
   * Older browsers measure a zoomed note as if it weren't zoomed, but find what is at a point of the window. The framework
   * asks for both with the same point: meanwhile they find what is at the one that was meant.
   */
  override posAtCoords(point: { left: number; top: number }): ReturnType<EditorView['posAtCoords']> {
    const zoom = missingZoom(this, noteZoom());
    if (zoom === 1) return super.posAtCoords(point);
    const { left, top } = point;
    for (const name of finders) {
      const find = document[name] as ((x: number, y: number) => unknown) | undefined;
      const value = () => find?.call(document, left, top);
      if (find) Object.defineProperty(document, name, { value, configurable: true });
    }
    try {
      return super.posAtCoords({ left: left / zoom, top: top / zoom });
    } finally {
      for (const name of finders) Reflect.deleteProperty(document, name);
    }
  }

  /** In Hebrew and Arabic the framework lets the browser's caret try, which a widget at the edge keeps in the line. */
  override endOfTextblock(...[dir, state = this.state]: Parameters<EditorView['endOfTextblock']>): boolean {
    if (dir !== 'backward' && dir !== 'forward') return super.endOfTextblock(dir, state);
    const { $head } = state.selection;
    return $head.parent.isTextblock && (dir === 'forward' ? isAtEnd : isAtStart)($head);
  }

  private askFor(node: Node | null | undefined): void {
    const block = (node instanceof Element ? node : node?.parentElement)?.closest('[data-far]');
    if (block) this.someProp('onFarBlockAsked', tell => tell(this, block));
  }
}
