let context: CanvasRenderingContext2D | null | undefined;

/** The width of a chip's text in pixels, with one to spare for each character. */
export function measureChipText(text: string, size: number): number {
  context ??= document.createElement('canvas').getContext('2d');
  if (!context) return text.length;
  context.font = `${size}px "Helvetica Neue"`;
  return (context.measureText(text).width || 0) + text.length;
}
