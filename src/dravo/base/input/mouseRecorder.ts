/*
 * Keeps two module-level values current through listeners on the note, or on the body if there is
 * no `vq-note`: a record of the media or crypt element under the last context menu, and the
 * pointer's client position. The getters hand out whatever stands there when asked. A context menu
 * on such an element replaces the record and leaves the position as the last pointer event set it;
 * one elsewhere empties the record.
 */
import { isRevealedCrypt } from '../dom/nodeKinds';
import { closest } from '../dom/walkNodes';

/**
 * Shared as the empty record, so it must not be changed in place: a filled record is a spread
 * copy.
 */
const nothing = { type: '', src: '', reference: '', hash: '', 'crypt-id': '', 'crypt-revealed': 0 };

interface Position {
  clientX?: number;
  clientY?: number;
}

let record: typeof nothing = nothing;
let position: Position = {};
let listening: AbortController | undefined;

/** What lies under the last click for a menu, and where the pointer is: the host asks for both. */
export const mouseRecorder = {
  init(): void {
    // A second init drops the first one's listeners, or each event would be handled twice.
    this.destroy();
    listening = new AbortController();
    const { signal } = listening;
    const root: HTMLElement = document.querySelector('vq-note') ?? document.body;
    root.addEventListener('contextmenu', event => this.onContextMenu(event), { signal });
    for (const name of ['mousemove', 'dragover', 'drop'] as const)
      root.addEventListener(name, event => this.updateMousePos(event), { signal });
    root.addEventListener('mouseenter', () => this.clearState(), { signal });
    Object.assign(globalThis, { mouseRecorder: this });
  },
  destroy(): void {
    listening?.abort();
  },
  onContextMenu(event: MouseEvent): void {
    const found = closest(event.target as Node, '.vq-media, .vq-crypt');
    if (!found) {
      this.clearState();
      this.updateMousePos(event);
    } else if (found.matches('.vq-media')) {
      const { type = '', url, reference = '', hash = '' } = found.dataset;
      // An empty url falls back to the src attribute too, hence || here.
      record = { ...nothing, type, src: url || (found.getAttribute('src') ?? ''), reference, hash };
    } else record = { ...nothing, 'crypt-id': found.id, 'crypt-revealed': isRevealedCrypt(found) ? 1 : 0 };
  },
  updateMousePos({ clientX, clientY }: MouseEvent): void {
    position = { clientX, clientY };
  },
  clearState(): void {
    record = nothing;
    position = {};
  },
  getContextMenuRecord: (): typeof nothing => record,
  getPos: (): Position => position,
};
