import { Plugin } from 'prosemirror-state';
import { uploadDroppedFiles } from '../../../common/host/uploadDroppedFiles';
import { platform } from '../../base/config/platform';

export const windowsDropUpload = () =>
  new Plugin({
    view({ dom }) {
      if (platform.getIsWin()) dom.addEventListener('drop', uploadDroppedFiles);
      return { destroy: () => dom.removeEventListener('drop', uploadDroppedFiles) };
    },
  });
