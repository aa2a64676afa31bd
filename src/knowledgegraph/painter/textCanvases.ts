import { CanvasTextMetrics, DOMAdapter } from 'pixi.js';

/**
 * Which font "sans-serif" is depends on a canvas's language. The library measures texts on an offscreen canvas
 * and draws them on others, which follow the page: a title came out wider than its picture. So all are of one
 * kind, and of the language that the graph's font is made for.
 */
export function measureTextsAsDrawn(): void {
  const adapter = DOMAdapter.get();
  const createCanvas: typeof adapter.createCanvas = (width, height) =>
    Object.assign(adapter.createCanvas(width, height), { lang: 'zh-CN' });
  DOMAdapter.set({ ...adapter, createCanvas });
  Object.assign(CanvasTextMetrics, { __canvas: createCanvas(10, 10) });
}
