import type { ReactNode } from 'react';
import type { Root } from 'react-dom/client';
import { areComponentsThere, fetchComponents } from './lateComponent';

/** What draws components is a piece of its own: a note's first text doesn't wait for it. */
let renderer: typeof import('react-dom/client') | undefined;

/** Settles when components can be drawn. */
export async function componentsCanBeDrawn(): Promise<void> {
  [renderer] = await Promise.all([import('react-dom/client'), fetchComponents()]);
}

/** Components in a page of plain elements: they cost nothing until there is something to show. */
export class LazyRoot {
  private root?: Root;
  /** What is to be shown once the renderer has come. */
  private waiting?: { content: ReactNode };

  constructor(private readonly container: Element) {}

  get isMounted(): boolean {
    return !!(this.root ?? this.waiting);
  }

  render(content: ReactNode): void {
    if (!renderer || !areComponentsThere()) {
      if (!this.waiting) void this.fetchRenderer();
      this.waiting = { content };
      return;
    }
    this.waiting = undefined;
    this.root ??= renderer.createRoot(this.container);
    this.root.render(content);
  }

  private async fetchRenderer(): Promise<void> {
    await componentsCanBeDrawn();
    const { waiting } = this;
    this.waiting = undefined;
    if (waiting) this.render(waiting.content);
  }

  /** For good. A view can go while the page is being drawn, and components can't go then. */
  destroy(): void {
    const { root } = this;
    this.waiting = undefined;
    if (root) setTimeout(() => root.unmount());
  }
}
