import { Plugin, type PluginView } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { uploadDroppedFiles } from '../../../common/host/uploadDroppedFiles';
import { platform } from '../../base/config/platform';

class WindowsDropUploader implements PluginView {
  constructor(private readonly view: EditorView) {
    if (platform.getIsWin()) view.dom.addEventListener('drop', this.upload);
  }

  /** The client answers by putting the files into the note. */
  private readonly upload = (event: DragEvent): void => {
    if (this.view.editable) uploadDroppedFiles(event);
  };

  destroy(): void {
    this.view.dom.removeEventListener('drop', this.upload);
  }
}

export const windowsDropUpload = () => new Plugin({ view: view => new WindowsDropUploader(view) });
