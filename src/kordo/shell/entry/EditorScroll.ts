/*
 * Reports the scroll size and position of the scrolling window's document to the host whenever it
 * scrolls, on a mac only. A command or a value query starts the listening, and a command with
 * stopNotify set to true ends it; sendNotify holds whether the listener is attached. The query
 * also returns the present figures, on any platform.
 */
import { platform } from '../../base/config/platform';
import { scrollingWindow } from '../../base/geometry/scrollingWindow';
import { HostNotifier } from '../../base/host/hostNotifier';

/** Tells a mac host, which draws the scroll bars, where the page stands. */
export class EditorScroll {
  sendNotify = false;

  private get info() {
    const { scrollWidth, scrollHeight, scrollLeft, scrollTop } = scrollingWindow().document.documentElement;
    return { width: scrollWidth, height: scrollHeight, x: scrollLeft, y: scrollTop };
  }

  /**
   * One function kept in a field, because removeEventListener needs the very reference that was
   * added.
   */
  private readonly report = () => {
    HostNotifier.send('editorScroll', this.info);
  };

  startListen(): void {
    if (this.sendNotify || !platform.getIsMac()) return;
    this.sendNotify = true;
    scrollingWindow().addEventListener('scroll', this.report, { passive: true });
  }

  stopListen(): void {
    if (!this.sendNotify) return;
    this.sendNotify = false;
    scrollingWindow().removeEventListener('scroll', this.report);
  }

  execCommand(_name: string, value?: { stopNotify?: boolean }): true {
    if (value?.stopNotify === true) this.stopListen();
    else this.startListen();
    return true;
  }

  queryCommandValue() {
    this.startListen();
    return this.info;
  }
}
