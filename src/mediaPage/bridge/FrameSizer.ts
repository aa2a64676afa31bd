/**
 * Keeps an iframe's height in step with the note inside it, from `start` on. Size changes of the
 * note and of the window lead to the same measuring step, which looks the note up anew and never
 * sets less than 380 pixels.
 */
const leastHeight = 380;

/**
 * Reads '12px' as 12, and what is no number as 0.
 */
const pixels = (value: string) => Number.parseFloat(value) || 0;

/** Makes the frame as high as the note in it, so that the page scrolls as one. */
export class FrameSizer {
  private end?: () => void;
  private frame?: HTMLIFrameElement;

  private readonly resize = (): void => {
    setTimeout(() => {
      const note = this.frame?.contentDocument?.getElementById('vq-note');
      if (!note || !this.frame) return;
      const { paddingTop, paddingBottom } = getComputedStyle(note);
      const height = note.clientHeight + pixels(paddingTop) + pixels(paddingBottom);
      this.frame.style.height = `${Math.max(height, leastHeight)}px`;
    });
  };

  start(frame: HTMLIFrameElement, note: HTMLElement): void {
    // Starting again must first end the former observer and window listener.
    this.stop();
    this.frame = frame;
    note.ownerDocument.documentElement.style.overflowY = 'hidden';
    note.style.minHeight = '360px';
    note.style.flexGrow = 'unset';
    const sizes = new ResizeObserver(this.resize);
    sizes.observe(note);
    window.addEventListener('resize', this.resize);
    this.end = () => {
      sizes.disconnect();
      window.removeEventListener('resize', this.resize);
    };
    this.resize();
  }

  stop(): void {
    this.end?.();
    this.end = undefined;
  }
}
