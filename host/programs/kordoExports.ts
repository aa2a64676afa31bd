import { zipSync } from 'fflate';
import type { KordoNotifications } from '../../src/kordo/base/host/KordoNotifications';
import type { EditorHost } from './editorHost';
import { readAnswer } from './pageMessages';

function download(name: string, content: Blob): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(content);
  link.download = name;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), 10_000);
}

const nameOf = ({ note }: EditorHost) => (note?.title || 'Untitled').replace(/[\\/:*?"<>|]/g, '_');
const bytesOf = (base64: string) => Uint8Array.from(atob(base64), character => character.charCodeAt(0));

interface WordFiles {
  parts: Record<string, string>;
  media: { path: string; hash?: string; data?: string }[];
}

/** Packs what the page wrote, and the note's pictures, into a document. */
async function writeWord(host: EditorHost): Promise<void> {
  const answer = host.VQ.execCommand('exportWord');
  const { parts, media = [] } = readAnswer<WordFiles>(answer);
  if (!parts) throw new Error('The page has written no document');
  const files: Record<string, Uint8Array> = {};
  for (const [path, text] of Object.entries(parts)) files[path] = new TextEncoder().encode(text);
  for (const { path, hash, data } of media) {
    if (data) files[path] = bytesOf(data);
    else if (hash) {
      // The note names it, and may name anything.
      const answer = await fetch(`/resources/${encodeURIComponent(hash)}`);
      files[path] = new Uint8Array(await answer.arrayBuffer());
    }
  }
  download(`${nameOf(host)}.docx`, new Blob([zipSync(files) as BlobPart]));
}

/** What is to be done once the page has drawn the whole note. */
const waiting = new WeakMap<Window, () => void>();

function whenDrawn(host: EditorHost, run: () => void): void {
  waiting.set(host.page, run);
  host.VQ.execCommand('snapshotStart', { title: host.note?.title });
}

/** The note as one writes it. */
function endDrawing(host: EditorHost): void {
  host.VQ.execCommand('snapshotFinish');
  host.VQ.execCommand('darkmode', host.settings.darkmode);
}

export function onSnapshotReady({ success }: KordoNotifications['snapshotReady'], host: EditorHost): void {
  if (success) waiting.get(host.page)?.();
  else endDrawing(host);
}

/** Pictures have their size in the document only where the page has drawn them. */
export function exportWord(host: EditorHost): void {
  whenDrawn(host, async () => {
    try {
      await writeWord(host);
    } catch {
      void host.ask('showConfirmAlert', { titleText: 'The note could not be exported', cancelText: 'Close' });
    } finally {
      endDrawing(host);
    }
  });
}

/** Paper is white, and has nothing folded, scrolled or still to be drawn. */
export function printNote(host: EditorHost): void {
  host.VQ.execCommand('darkmode', false);
  whenDrawn(host, () => {
    host.page.addEventListener('afterprint', () => endDrawing(host), { once: true });
    host.page.print();
  });
}

const pictures = new WeakMap<Window, string[]>();

/** The page sends one picture after the other. */
export function exportPictures(host: EditorHost): void {
  pictures.set(host.page, []);
  whenDrawn(host, () => host.VQ.execCommand('snapshot'));
}

export function onSnapshotData(page: KordoNotifications['snapshotData'], host: EditorHost): void {
  const taken = pictures.get(host.page) ?? [];
  if (page.success) taken.push(page.data);
  if (page.success && page.pageIndex < page.pageTotal) return;
  endDrawing(host);
  taken.forEach((picture, index) => {
    const bytes = bytesOf(picture.replace(/^data:image\/png;base64,/, ''));
    download(`${nameOf(host)} ${index + 1}.png`, new Blob([bytes], { type: 'image/png' }));
  });
}
