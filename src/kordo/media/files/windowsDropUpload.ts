import { Plugin } from 'prosemirror-state';
import { platform } from '../../base/config/platform';

function filesOf({ dataTransfer }: DragEvent): File[] {
  const items = [...(dataTransfer?.items ?? [])].filter(({ kind }) => kind === 'file');
  const files = items.map(item => item.getAsFile()).filter(file => file !== null);
  return files.length ? files : [...(dataTransfer?.files ?? [])];
}

/** Hands dropped files to the Windows client, which serves the page itself and takes them at its own address. */
function upload(files: readonly File[]): void {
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
}

export const windowsDropUpload = () =>
  new Plugin({
    view({ dom }) {
      const drop = (event: DragEvent) => {
        const files = filesOf(event);
        if (!files.length) return;
        event.preventDefault();
        upload(files);
      };
      if (platform.getIsWin()) dom.addEventListener('drop', drop);
      return { destroy: () => dom.removeEventListener('drop', drop) };
    },
  });
