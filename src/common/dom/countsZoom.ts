/** Whether the browser counts an element's zoom in the boxes that it gives of what that holds. Older ones leave it out. */
export function countsZoom(element: HTMLElement, zoom: number): boolean {
  const measured = element.getBoundingClientRect().width / element.offsetWidth;
  return Math.abs(measured - zoom) < Math.abs(measured - 1);
}
