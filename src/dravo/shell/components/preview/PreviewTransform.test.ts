/*
 * Checks the viewer's zoom steps, its fit in another window, the end of its animations and the
 * names of pictures. Nothing is rendered: timers are faked and the window's size is stubbed, so
 * the expected scales follow from 1280 by 860 pixels.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { imageTitle } from './imageTitle';
import { PreviewTransform } from './PreviewTransform';

function resizeWindow(width: number, height: number): void {
  vi.stubGlobal('innerWidth', width);
  vi.stubGlobal('innerHeight', height);
}

beforeEach(() => {
  vi.useFakeTimers();
  resizeWindow(1280, 860);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const modelOf = (width: number, height: number) => new PreviewTransform(new Image(width, height), () => {});

test('four equal steps lead from the fitted to the natural size', () => {
  const model = modelOf(4000, 3000);
  const scales = [];
  while (model.clickScale(1)) {
    // Each animation runs to its end, so that the next step starts from the scale it reached.
    vi.runAllTimers();
    scales.push(Number(model.current.scale.toFixed(3)));
  }
  // The fitted scale is about 0.247, which leaves steps of 0.188: 0.247 + 0.188 = 0.435, and so on
  // up to 1.
  expect(scales).toEqual([0.435, 0.623, 0.812, 1]);
  // A picture this small is fitted at its natural size, so there is no room to zoom either way.
  const small = modelOf(100, 100);
  expect([small.clickScale(1), small.clickScale(-1), small.deltaScale(100)]).toEqual([false, false, false]);
});

test('a fitted picture stays fitted in another window, and a zoomed one keeps its zoom', () => {
  const [fitted, zoomed] = [modelOf(4000, 3000), modelOf(4000, 3000)];
  zoomed.deltaScale(-5000);
  resizeWindow(560, 860);
  for (const model of [fitted, zoomed]) model.resize();
  vi.runAllTimers();
  expect([fitted.current.scale, zoomed.current.scale]).toEqual([0.1, 1]);
});

test('an animation ends though no transition reports it', () => {
  const model = modelOf(100, 100);
  const ended = vi.fn();
  model.startAnimatedChange(model.fit, 0, ended);
  // No element is there to report a transition, so the timer alone must end the animation, after
  // 310 ms.
  vi.advanceTimersByTime(309);
  expect(model.animating).toBe(true);
  vi.advanceTimersByTime(1);
  expect([model.animating, ended.mock.calls.length]).toEqual([false, 1]);
});

test('a picture that is still held when the viewer closes doesn’t keep it open', () => {
  const model = modelOf(100, 100);
  const closed = vi.fn();
  model.startDragging(0, 0);
  model.startAnimatedChange({ scale: 0.5, center: { x: 9, y: 9 } }, 0, closed);
  vi.advanceTimersByTime(10);
  // The release comes in the middle of the closing animation and must not cancel its callback.
  model.stopDragging();
  vi.runAllTimers();
  expect(closed).toHaveBeenCalledTimes(1);
});

test.each([
  [{ title: 'Sea', filename: 'a.png' }, 'Sea'],
  [{ type: 'image/png' }, 'Untitled.png'],
  [{ type: 'application/pdf' }, 'Untitled'],
])('a picture with %j is called %s', (data, title) => {
  const image = new Image();
  Object.assign(image.dataset, data);
  expect(imageTitle(image)).toBe(title);
});
