import { zipSync } from 'fflate';
import type { HostContext } from './program';

function download(name: string, content: Blob): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(content);
  link.download = name;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), 10_000);
}

const nameOf = ({ note }: HostContext) => (note?.title || 'Untitled').replace(/[\\/:*?"<>|]/g, '_');
const bytesOf = (base64: string) => Uint8Array.from(atob(base64), character => character.charCodeAt(0));

/** Packs what the page wrote, and the note's pictures, into a document. */
async function writeWord(host: HostContext): Promise<void> {
  const answer = host.call('execCommand', 'exportWord');
  const { parts, media } = JSON.parse(answer || 'null') ?? { parts: {}, media: [] };
  const files: Record<string, Uint8Array> = {};
  for (const [path, text] of Object.entries<string>(parts)) files[path] = new TextEncoder().encode(text);
  for (const { path, hash, data } of media) {
    if (data) files[path] = bytesOf(data);
    else if (hash) files[path] = new Uint8Array(await (await fetch(`/resources/${hash}`)).arrayBuffer());
  }
  download(`${nameOf(host)}.docx`, new Blob([zipSync(files) as BlobPart]));
}

/** What is to be done once the page has drawn the whole note. */
const waiting = new WeakMap<Window, () => void>();

function whenDrawn(host: HostContext, run: () => void): void {
  waiting.set(host.page, run);
  host.call('execCommand', 'snapshotStart', { title: host.note?.title });
}

export function onSnapshotReady({ success }: { success: boolean }, host: HostContext): void {
  if (success) waiting.get(host.page)?.();
  else host.call('execCommand', 'snapshotFinish');
}

/** Pictures have their size in the document only where the page has drawn them. */
export function exportWord(host: HostContext): void {
  whenDrawn(host, async () => {
    await writeWord(host);
    host.call('execCommand', 'snapshotFinish');
  });
}

const pictures = new WeakMap<Window, string[]>();

/** The page sends one picture after the other. */
export function exportPictures(host: HostContext): void {
  pictures.set(host.page, []);
  whenDrawn(host, () => host.call('execCommand', 'snapshot'));
}

interface SnapshotPage {
  success: boolean;
  data: string;
  pageTotal: number;
  pageIndex: number;
}

export function onSnapshotData(page: SnapshotPage, host: HostContext): void {
  const taken = pictures.get(host.page) ?? [];
  if (page.success) taken.push(page.data);
  if (page.success && page.pageIndex < page.pageTotal) return;
  host.call('execCommand', 'snapshotFinish');
  taken.forEach((picture, index) => {
    const bytes = bytesOf(picture.replace(/^data:image\/png;base64,/, ''));
    download(`${nameOf(host)} ${index + 1}.png`, new Blob([bytes], { type: 'image/png' }));
  });
}
