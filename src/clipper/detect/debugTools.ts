/*
 * Gives a detect component its logging, timing and outlining. Debug mode is looked up once, when
 * the tools are made, so callers use them without checks of their own and a later change of
 * `debug` has no effect on them. Remembered values and running timers are kept on the component,
 * while messages go to the console of the component's own window.
 */
import { isElement, nodeName } from '../page/dom';
import type { DebugTools, DetectComponent } from './DetectComponent';

/**
 * The first fitting row wins and an empty cell fits anything, so particular rows must stand before
 * general ones. A 'target' with the reason 'other' falls through to the last row, #ff5500, which
 * fits every pair and so keeps the lookup from coming back empty.
 */
const colours: [category: string, reason: string, outline: string, background: string][] = [
  ['target', 'first', '#00cc00', 'rgba(0, 255, 0, 0.5)'],
  ['target', 'second', '#0000cc', 'rgba(0, 0, 255, 0.5)'],
  ['target', 'next-page', '#FF80C0', 'rgba(255, 128, 192, 0.5)'],
  ['target', 'add-above', '#804000', 'rgba(128, 64, 0, 0.5)'],
  ['clean-before', 'floating', '#808080', 'rgba(128, 128, 128, 0.5)'],
  ['clean-after', 'missing-density', '#C0C0C0', 'rgba(192, 192, 192, 0.5)'],
  ['clean-after', '', '#000000', 'rgba(0, 0, 0, 0.5)'],
  ['clean-before', '', '#000000', 'rgba(0, 0, 0, 0.5)'],
  ['', '', '#ff5500', 'rgba(255, 85, 0, 0.5)'],
];

const idle = (): false => false;

/** The component's debug operations: outside debug mode they do nothing and say false. */
export function debugTools(component: DetectComponent): DebugTools {
  if (!component.debug) {
    return {
      writeLog: idle,
      log: idle,
      debugRemember: idle,
      debugOutline: idle,
      debugTimerStart: idle,
      debugTimerEnd: idle,
    };
  }
  const { window } = component;
  const writeLog = (message: unknown): void => {
    const { console, opera } = window as Window & {
      console?: Console;
      opera?: { postError?(message: unknown): void };
    };
    if (console && 'log' in console) console.log(message);
    else opera?.postError?.(message);
  };
  return {
    writeLog,
    log(...values) {
      for (const value of values) writeLog(value);
      writeLog('-'.repeat(41));
    },
    debugRemember(key, value) {
      component.debugRemembered[key] = value;
    },
    debugTimerStart(name) {
      component.debugTimers.push({ name, start: Date.now() });
    },
    debugTimerEnd() {
      // Timers form a stack: an inner one must be ended before the outer one, or each would report
      // the other's time.
      const timer = component.debugTimers.pop();
      if (!timer) return false;
      const elapsed = Date.now() - timer.start;
      writeLog(`TIMER / ${timer.name}: ${elapsed}`);
      return elapsed;
    },
    debugOutline(element, category, reason) {
      if (!isElement(element) || !nodeName(element) || /^(object|embed)$/i.test(nodeName(element))) return;
      const [, , outline, background] = colours.find(
        row => (!row[0] || row[0] === category) && (!row[1] || row[1] === reason),
      ) as (typeof colours)[number];
      component
        .queryLib(element)
        .attr('readable__outline', `${category}: ${reason}`)
        .css('outline', `5px solid ${outline}`)
        .css('background-color', background);
    },
  };
}
