import { getLogger } from '../../../common/log/loggers';
import type { CommandModule } from '../../base/commands/commandModule';
import { noteLives } from '../../base/editor/noteLives';
import { finishLayout } from '../../base/geometry/pendingLayout';
import { setMarginStyles } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';

const log = getLogger('layout');

const screenshotClass = 'screen-shot-mode';

function setScreenshotMode(start: boolean): void {
  const { classList } = document.body;
  if (classList.contains(screenshotClass) === start) return;
  if (start) finishLayout();
  const cover = document.querySelector<HTMLElement>('vq-book-cover');
  if (cover?.style.top) {
    const { note } = editorStore.getState().client.margin;
    const shift = cover.clientHeight + 20;
    dispatchToStore(setMarginStyles({ note: { ...note, top: (note.top ?? 0) + (start ? -shift : shift) } }));
  }
  classList.toggle(screenshotClass, start);
}

// The host may never end it, and the next note has another cover, or none.
noteLives.onEveryEnd(() => setScreenshotMode(false));

/** For a screenshot the note moves up over the place that its book cover keeps free. */
export const screenshotModeCommand: CommandModule<{ start?: boolean }> = {
  execCommand({ value, dispatch }) {
    if (!dispatch) return true;
    try {
      setScreenshotMode(!!value?.start);
      return true;
    } catch (error) {
      log.error('execCommand screenshotmode: 截图模式执行失败', error);
      return false;
    }
  },
};
