/*
 * Adds random UUIDs, two helpers for abort signals and rounded rectangles on a canvas where the
 * browser lacks them.
 */
import { fillIn } from './fillIn';

// New web views lack it too, in a page that they don't count as secure.
fillIn(Crypto.prototype, {
  randomUUID() {
    const bytes = crypto.getRandomValues(new Uint8Array(16));
    // Marks version 4: 0xff becomes 0x4f. The next line sets the variant, 0xff becoming 0xbf.
    bytes[6] = (bytes[6] & 0x0f) | 0x40;
    bytes[8] = (bytes[8] & 0x3f) | 0x80;
    const digits = [...bytes].map(byte => byte.toString(16).padStart(2, '0')).join('');
    return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-');
  },
});

fillIn(AbortSignal, {
  timeout(delay: number) {
    const controller = new AbortController();
    setTimeout(() => controller.abort(), delay);
    return controller.signal;
  },
});

fillIn(AbortSignal.prototype, {
  throwIfAborted() {
    if (this.aborted) throw new DOMException('The operation was aborted.', 'AbortError');
  },
});

fillIn(CanvasRenderingContext2D.prototype, {
  roundRect(x: number, y: number, width: number, height: number, radius = 0) {
    // No corner may take more than half a side: in a box of 10 by 4, a radius of 5 becomes 2.
    const bend = Math.min(radius, width / 2, height / 2);
    const [right, bottom] = [x + width, y + height];
    this.moveTo(x + bend, y);
    this.arcTo(right, y, right, bottom, bend);
    this.arcTo(right, bottom, x, bottom, bend);
    this.arcTo(x, bottom, x, y, bend);
    this.arcTo(x, y, right, y, bend);
    this.closePath();
  },
});
