/** Nothing scrolls in a picture: a table that is wider than the note is made as small as that. */
export function fitTables(note: Element): void {
  for (const frame of note.querySelectorAll('vq-table')) {
    const table = frame.querySelector('table');
    // The last border may stand outside.
    if (!table || table.offsetWidth < frame.clientWidth + 2) continue;
    const scale = frame.clientWidth / table.offsetWidth;
    Object.assign(table.style, {
      marginBottom: `${table.offsetHeight * (scale - 1)}px`,
      transform: `scale(${scale})`,
      transformOrigin: 'left top',
    });
  }
}
