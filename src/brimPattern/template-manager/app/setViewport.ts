/** While the manager is what the user looks at, the page has one scale. */
export function setViewport(maximum: 1 | 2): void {
  let viewport = document.querySelector<HTMLMetaElement>('meta[name="viewport"]');
  if (!viewport) {
    viewport = document.createElement('meta');
    viewport.name = 'viewport';
    document.head.append(viewport);
  }
  viewport.content = `width=device-width, initial-scale=1, minimum-scale=1, maximum-scale=${maximum}, user-scalable=yes`;
}
