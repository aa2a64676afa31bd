/** Sets the page's viewport, and answers what it was. */
export function setViewport(content: string): string {
  let viewport = document.querySelector<HTMLMetaElement>('meta[name="viewport"]');
  if (!viewport) {
    viewport = document.createElement('meta');
    viewport.name = 'viewport';
    document.head.append(viewport);
  }
  const before = viewport.content;
  viewport.content = content;
  return before;
}
