import { change } from './base/mediaStore';

interface Resize {
  time: string;
  height: number;
  width: number;
}

const kept = 100;

/** Counts how often the window changes its size: the status overlays wait for that to end. */
export function recordResizes(): void {
  const page = window as unknown as { resizeHistory: Resize[] };
  page.resizeHistory = [];
  window.addEventListener('resize', () => {
    page.resizeHistory = page.resizeHistory.slice(-kept);
    const { innerHeight: height, innerWidth: width } = window;
    page.resizeHistory.push({ time: new Date().toLocaleTimeString(), height, width });
    change('SET_VIEWPORT_RESIZE_COUNT', page.resizeHistory.length);
  });
}
