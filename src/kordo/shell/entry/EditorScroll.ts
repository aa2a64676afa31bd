import { platform } from '../../base/config/platform';
import { HostNotifier } from '../../base/host/hostNotifier';
import { parentDocument, parentWindow } from '../../base/page/domNodes';

/** Tells a mac host, which draws the scroll bars, where the page stands. */
export class EditorScroll {
  sendNotify = false;

  /** In a frame the framing page scrolls. */
  private get isFramed(): boolean {
    return document.body.classList.contains('framed') && parentDocument() !== null;
  }

  private get scroller(): Window {
    return (this.isFramed && parentWindow()) || window;
  }

  private get info() {
    const page = this.isFramed ? parentDocument() : null;
    const { scrollWidth, scrollHeight, scrollLeft, scrollTop } = (page ?? document).documentElement;
    return { width: scrollWidth, height: scrollHeight, x: scrollLeft, y: scrollTop };
  }

  private readonly report = () => {
    HostNotifier.send('editorScroll', this.info);
  };

  startListen(): void {
    if (this.sendNotify || !platform.getIsMac()) return;
    this.sendNotify = true;
    this.scroller.addEventListener('scroll', this.report, { passive: true });
  }

  stopListen(): void {
    if (!this.sendNotify) return;
    this.sendNotify = false;
    this.scroller.removeEventListener('scroll', this.report);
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
