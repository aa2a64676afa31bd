/** What the page draws above and around the note. */
export const pageLayers = () => [...document.querySelectorAll<HTMLElement>('vq-components, vq-panels')];

export function showPageLayers(isShown: boolean): void {
  for (const { style } of pageLayers()) style.display = isShown ? '' : 'none';
}
