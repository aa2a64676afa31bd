/*
 * Holds the page still for a picture from start() until finish(): editing is locked and, except on
 * Windows, the map is moved to the page's top left under a title. The former margin and scroll
 * position wait in origin, which also tells shiftedX whether the map is shifted. The
 * 'snapshotReady' event tells the host whether it worked.
 */
import type { Untie } from '../../common/note/NoteLife';
import { env } from '../base/platform';
import { element } from '../base/ui/element';
import { treeBounds } from './layout/nodeBox';
import type { TreeLayout } from './TreeLayout';
import { placeDrawing, treeContainer } from './viewport';

/** Hides what floats over the map, and the frames of selected nodes. */
const className = 'mindmap--snapshot';

/** The page while the host takes its picture: still, at the left edge, with a title. */
export class Snapshot {
  isShown = false;
  private readonly heading = element('div', { id: 'mindmap__snapshot-title' });
  private unlock?: Untie;
  /** How the page stood, while it is shifted. */
  private origin?: { marginTop: string; scrollX: number; scrollY: number };

  constructor(private readonly layout: TreeLayout) {
    layout.life.onEnd(() => this.takeOffPage());
  }

  /** Where the drawing's origin stands while its left edge is the page's. */
  get shiftedX(): number | undefined {
    const { nodes, allPositionMap, scale } = this.layout;
    // Bounds that begin at x = -300 with a scale of 0.5 give 150.
    return this.origin && -treeBounds(nodes, allPositionMap).x * scale;
  }

  start(title: string): void {
    const { layout } = this;
    try {
      layout.search.end();
      this.unlock ??= layout.note.access.lock();
      layout.renderer.flush();
      this.isShown = true;
      document.documentElement.classList.add(className);
      if (!env.isWindows()) {
        const container = treeContainer();
        // A second start before finish keeps the first origin: read again, the margin would be the
        // '0' set below.
        this.origin ??= { marginTop: container.style.marginTop, scrollX, scrollY };
        container.style.marginTop = '0';
        placeDrawing(layout);
        this.heading.textContent = title;
        this.changeSnapshotHeaderStyle();
        container.before(this.heading);
        window.scrollTo(0, 0);
      }
    } catch (error) {
      layout.dispatch('snapshotReady', false);
      throw new Error(`[SNAPSHOT_START FAILED]: ${error}`);
    }
    layout.life.setTimeout(() => layout.dispatch('snapshotReady', true));
  }

  changeSnapshotHeaderStyle(): void {
    this.heading.style.color = this.layout.theme.SNAPSHOT.title.fontColor;
  }

  private takeOffPage(): void {
    this.unlock?.();
    // Forgotten once released, so that the next start takes a new lock.
    this.unlock = undefined;
    document.documentElement.classList.remove(className);
    this.heading.remove();
  }

  finish(): void {
    const { layout, origin } = this;
    try {
      this.isShown = false;
      this.origin = undefined;
      this.takeOffPage();
      // Nothing was shifted on Windows or without a start, so there is nothing to put back.
      if (!origin) return;
      treeContainer().style.marginTop = origin.marginTop;
      placeDrawing(layout);
      window.scrollTo(origin.scrollX, origin.scrollY);
    } catch (error) {
      throw new Error(`[SNAPSHOT_FINISH FAILED]: ${error}`);
    }
  }
}
