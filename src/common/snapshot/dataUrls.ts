import { getLogger } from '../log/loggers';

const log = getLogger('snapshot');

/** A server that doesn't answer must not hold up the pages. */
const longestWait = 10_000;

const readAsDataUrl = (blob: Blob): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(blob);
  });

async function fetchDataUrl(url: string): Promise<string> {
  const response = await fetch(url, { signal: AbortSignal.timeout(longestWait) });
  if (!response.ok) throw new Error(`status ${response.status}`);
  const content = await response.blob();
  // A login page comes with a good status, too.
  if (content.type.startsWith('text/html')) throw new Error('no picture in the answer');
  return readAsDataUrl(content);
}

function drawnDataUrl(image: HTMLImageElement): string {
  const canvas = document.createElement('canvas');
  canvas.width = image.naturalWidth;
  canvas.height = image.naturalHeight;
  canvas.getContext('2d')!.drawImage(image, 0, 0);
  return canvas.toDataURL();
}

/** A picture with all that it shows inside its address; nothing when it can't be had. */
export async function toDataUrl(url: string, shown?: HTMLImageElement): Promise<string | undefined> {
  if (url.startsWith('data:')) return url;
  try {
    return await fetchDataUrl(url);
  } catch {
    try {
      if (shown?.complete && shown.naturalWidth) return drawnDataUrl(shown);
    } catch {
      // Pictures of other origins may be shown, but not read.
    }
    log.warn('picture left out of the snapshot');
    return;
  }
}
