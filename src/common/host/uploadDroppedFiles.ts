function filesOf({ dataTransfer }: DragEvent): File[] {
  const items = [...(dataTransfer?.items ?? [])].filter(({ kind }) => kind === 'file');
  const files = items.map(item => item.getAsFile()).filter(file => file !== null);
  return files.length ? files : [...(dataTransfer?.files ?? [])];
}

/**
 * Hands dropped files to the Windows client, which serves the page itself and takes them at its own address.
 * False: the drop has none.
 */
export function uploadDroppedFiles(event: DragEvent): boolean {
  const files = filesOf(event);
  if (!files.length) return false;
  event.preventDefault();
  files.forEach((file, index) => {
    const headers: Record<string, string> = {
      'Content-Type': 'application/octet-stream',
      'X-Content-Filename': encodeURIComponent(file.name),
      'X-File-Sequence': `${index + 1} of ${files.length}`,
    };
    if (index === files.length - 1) headers['X-File-Final'] = 'true';
    file
      .arrayBuffer()
      .catch(() => new ArrayBuffer(0))
      .then(body => fetch(`${location.origin}/dragdata`, { method: 'POST', headers, body }))
      // The client tells the user of failures; new files reach the note by its commands.
      .catch(() => {});
  });
  return true;
}
