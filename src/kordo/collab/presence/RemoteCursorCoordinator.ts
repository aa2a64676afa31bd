import type { EditorView } from 'prosemirror-view';
import { getLogger } from '../../../common/log/loggers';
import { boxInWindow } from '../../base/geometry/domGeometry';
import type { AwarenessState, CollaboratorCursor } from '../../base/store/actions';

const log = getLogger('remoteCursor');

/** A caret is measured this often at most. */
const pause = 50;

type Coords = CollaboratorCursor['coords'];

interface CursorToMeasure extends Omit<CollaboratorCursor, 'coords'> {
  id: number;
  prevItem?: CollaboratorCursor;
}

/** Whether a caret that moved in the text has moved on the screen the other way: the layout wasn't done. */
function contradicts({ head, coords }: CollaboratorCursor, newHead: number, next: Coords): boolean {
  if (newHead > head) return next.left <= coords.left && next.top <= coords.top;
  return newHead < head && next.left >= coords.left && next.top >= coords.top;
}

/** Knows where on the page the carets of the others are. */
export class RemoteCursorCoordinator {
  private entries: AwarenessState = new Map();
  /** Where each caret was last said to be; its entry follows once that is measured. */
  private readonly asked = new Map<number, { anchor: number; head: number }>();
  private readonly measured = new Map<number, number>();
  private readonly pending = new Map<number, ReturnType<typeof setTimeout>>();

  constructor(
    private readonly view: EditorView,
    private readonly onUpdate: (entries: AwarenessState) => void,
  ) {}

  calculateCoords(pos: number): Coords {
    const coords = this.view.coordsAtPos(pos);
    if (!coords) throw new Error('something went wrong with the pos');
    const { left, top, bottom } = boxInWindow(this.view, coords);
    return { left: left + window.scrollX, top: top + window.scrollY, height: bottom - top };
  }

  asyncCalculateCoords(pos: number): Promise<Coords> {
    return new Promise((resolve, reject) => {
      setTimeout(() => {
        try {
          resolve(this.calculateCoords(pos));
        } catch (error) {
          reject(error);
        }
      });
    });
  }

  async setAwarenessData({ id, anchor, head, color, name, prevItem }: CursorToMeasure): Promise<void> {
    this.measured.set(id, Date.now());
    try {
      let coords = await this.asyncCalculateCoords(head);
      if (prevItem && contradicts(prevItem, head, coords)) {
        await new Promise(requestAnimationFrame);
        coords = await this.asyncCalculateCoords(head);
      }
      const asked = this.asked.get(id);
      const hasMovedOn = asked && (asked.anchor !== anchor || asked.head !== head);
      if (this.view.isDestroyed || !this.measured.has(id) || hasMovedOn) return;
      this.update(id, { anchor, head, color, name, coords });
    } catch (error) {
      // The note has become shorter meanwhile: the caret's new place is on its way.
      const isGone = this.view.isDestroyed || head > this.view.state.doc.content.size;
      if (!isGone) log.error('setAwarenessData: 计算坐标失败', error);
    }
  }

  setAwarenessDataIfNeeded(
    id: number,
    anchor: number,
    head: number,
    color: string,
    name: string,
    force = false,
  ): void {
    const prevItem = this.entries.get(id);
    const asked = this.asked.get(id);
    this.asked.set(id, { anchor, head });
    const cursor = { id, anchor, head, color, name, prevItem };
    if (!prevItem) {
      this.setAwarenessData(cursor);
      return;
    }
    if (!force && anchor === asked?.anchor && head === asked.head) return;
    clearTimeout(this.pending.get(id));
    const passed = Date.now() - (this.measured.get(id) ?? 0);
    if (passed >= pause) this.setAwarenessData(cursor);
    else
      this.pending.set(
        id,
        setTimeout(() => this.setAwarenessData(cursor), passed),
      );
  }

  /** The text around a caret may have moved, though nothing was written before it. */
  measureAgain(): void {
    for (const [id, cursor] of this.entries) this.setAwarenessData({ ...cursor, id });
  }

  remove(id: number): void {
    clearTimeout(this.pending.get(id));
    this.pending.delete(id);
    this.measured.delete(id);
    this.asked.delete(id);
    if (this.entries.has(id)) this.update(id);
  }

  destroy(): void {
    for (const id of [...this.measured.keys()]) this.remove(id);
  }

  private update(id: number, entry?: CollaboratorCursor): void {
    const entries = new Map(this.entries);
    if (entry) entries.set(id, entry);
    else entries.delete(id);
    this.entries = entries;
    this.onUpdate(entries);
  }
}
