/** Nothing scrolls in a picture: a table that is wider than the note is made as small as that. */
export function fitTables(note: Element): void {
  // A smart table has no frame, and scrolls by itself.
  for (const frame of note.querySelectorAll<HTMLElement>('vq-table, vq-note > table')) {
    const table = frame.querySelector('table') ?? frame;
    const width = table === frame ? table.scrollWidth : table.offsetWidth;
    // The last border may stand outside.
    if (width < frame.clientWidth + 2) continue;
    const scale = frame.clientWidth / width;
    Object.assign(table.style, {
      marginBottom: `${table.offsetHeight * (scale - 1)}px`,
      transform: `scale(${scale})`,
      transformOrigin: 'left top',
    });
  }
}
