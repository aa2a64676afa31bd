/** Runs the scripts that the page's head carries as text for a piece. The build writes them, and the calls. */
export function runCarriedPiece(name: string): void {
  for (const carried of document.head.querySelectorAll(`script[data-carries~="${name}"]`)) {
    const script = document.createElement('script');
    script.text = carried.textContent ?? '';
    carried.replaceWith(script);
    script.remove();
  }
}
