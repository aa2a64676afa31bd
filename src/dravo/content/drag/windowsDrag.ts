import { uploadDroppedFiles } from '../../../common/host/uploadDroppedFiles';
import { matches } from '../../base/dom/nodeKinds';

/** On Windows files go between the note and the desktop. */
export const win = {
  /** Dropped outside the app, the file is downloaded there. */
  setDataTransfer({ target, dataTransfer }: DragEvent): Record<string, string> | undefined {
    const element = target as Node | null;
    const isFile = matches(element, '.vq-media');
    if (!matches(element, '.vq-media, img[src^="data:"]:not([class])')) return;
    const source = element.getAttribute('src') ?? element.getAttribute('data') ?? '';
    const name = isFile ? (element.dataset.filename ?? '').replaceAll(':', '-') : '';
    const DownloadURL = `application/octet-stream:${name}:${isFile ? source.replace('database', 'raw') : source}`;
    dataTransfer?.setData('DownloadURL', DownloadURL);
    return { DownloadURL };
  },

  handleOutsideDrop: uploadDroppedFiles,
};
