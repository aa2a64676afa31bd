import { getLogger } from '../../../common/log/loggers';
import type { CommandModule } from '../../base/commands/commandModule';
import { finishLayout } from '../../base/geometry/pendingLayout';
import { setMarginStyles } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';

const log = getLogger('layout');

export const screenshotClass = 'screen-shot-mode';

/** For a screenshot the note moves up over the place that its book cover keeps free. */
export const screenshotModeCommand: CommandModule<{ start?: boolean }> = {
  execCommand({ value, dispatch }) {
    if (!dispatch) return true;
    try {
      const start = !!value?.start;
      const { classList } = document.body;
      if (classList.contains(screenshotClass) === start) return true;
      if (start) finishLayout();
      const cover = document.querySelector<HTMLElement>('vq-book-cover');
      if (cover?.style.top) {
        const { note } = editorStore.getState().client.margin;
        const shift = cover.clientHeight + 20;
        dispatchToStore(
          setMarginStyles({ note: { ...note, top: (note.top ?? 0) + (start ? -shift : shift) } }),
        );
      }
      classList.toggle(screenshotClass, start);
      return true;
    } catch (error) {
      log.error('execCommand screenshotmode: 截图模式执行失败', error);
      return false;
    }
  },
};
