import type { ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';

/** The components of a block of plain elements: they cost nothing until there is something to show. */
export class LazyRoot {
  private root?: Root;

  constructor(private readonly container: HTMLElement) {}

  get isMounted(): boolean {
    return !!this.root;
  }

  render(content: ReactNode): void {
    this.root ??= createRoot(this.container);
    this.root.render(content);
  }

  /** For good. A view can go while the page is being drawn, and components can't go then. */
  destroy(): void {
    const { root } = this;
    if (root) setTimeout(() => root.unmount());
  }
}
