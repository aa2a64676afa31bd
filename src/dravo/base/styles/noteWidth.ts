/** The room for content in a note's line, in pixels. */
export function getNoteWidth(field: Element | null = document.querySelector('vq-note')): number {
  if (!field) return document.documentElement.clientWidth;
  const { paddingLeft, paddingRight } = getComputedStyle(field);
  return Math.floor(
    field.clientWidth - (Number.parseFloat(paddingLeft) || 0) - (Number.parseFloat(paddingRight) || 0),
  );
}
