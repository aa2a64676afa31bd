/** The note's text as it is shown, without white space around it. */
export function renderedText(field: HTMLElement): string {
  // biome-ignore lint/performance/useDomNodeTextContent: the lines are those on screen.
  return field.innerText.replace(/\r\n?/g, '\n').trim();
}
