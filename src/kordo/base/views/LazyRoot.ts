import type { ReactNode } from 'react';
import type { Root } from 'react-dom/client';
import { getLogger } from '../../../common/log/loggers';
import { areComponentsThere, fetchComponents } from './lateComponent';

const log = getLogger('components');

const longestPause = 30_000;

/** What draws components is a piece of its own: a note's first text doesn't wait for it. */
let renderer: typeof import('react-dom/client') | undefined;

/** What each root is to show once the renderer has come. */
const waiting = new Map<LazyRoot, ReactNode>();
let isFetching = false;

/** Settles when components can be drawn. */
export async function componentsCanBeDrawn(): Promise<void> {
  [renderer] = await Promise.all([import('react-dom/client'), fetchComponents()]);
}

/** Without them the note has no title row, pictures or menus: a fetch that fails is tried again, ever more seldom. */
async function drawWaiting(pause = 500): Promise<void> {
  isFetching = true;
  try {
    await componentsCanBeDrawn();
  } catch (error) {
    log.error(error);
    setTimeout(() => void drawWaiting(Math.min(2 * pause, longestPause)), pause);
    return;
  }
  isFetching = false;
  for (const [root, content] of [...waiting]) root.render(content);
}

/** Components in a page of plain elements: they cost nothing until there is something to show. */
export class LazyRoot {
  private root?: Root;

  constructor(private readonly container: Element) {}

  get isMounted(): boolean {
    return !!this.root || waiting.has(this);
  }

  render(content: ReactNode): void {
    if (!renderer || !areComponentsThere()) {
      waiting.set(this, content);
      if (!isFetching) void drawWaiting();
      return;
    }
    waiting.delete(this);
    this.root ??= renderer.createRoot(this.container);
    this.root.render(content);
  }

  /** For good. A view can go while the page is being drawn, and components can't go then. */
  destroy(): void {
    const { root } = this;
    waiting.delete(this);
    if (root) setTimeout(() => root.unmount());
  }
}
