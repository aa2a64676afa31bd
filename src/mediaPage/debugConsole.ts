/*
 * Mirrors what is logged in a folding panel at the bottom of the page. The console functions named
 * in `levels` are wrapped to write as before and then add a coloured line. After that the loggers
 * are set anew to pick the wrappers up, and uncaught errors and rejections come in through window
 * events.
 */
import loglevel from 'loglevel';

const levels = { debug: '#999', log: '#ddd', info: '#ddd', warn: '#fc6', error: '#f77' } as const;
const keptLines = 500;

function textOf(value: unknown): string {
  // An Error would come out of JSON.stringify as '{}', since its message isn't enumerable.
  if (typeof value !== 'object' || value instanceof Error) return String(value);
  try {
    return JSON.stringify(value);
  } catch {
    // Reached for an object that refers to itself, for example.
    return String(value);
  }
}

/** For developers with a device in hand: what the page logs, on the page itself. */
export function showDebugConsole(): void {
  const panel = document.createElement('details');
  panel.style.cssText =
    'position:fixed;left:0;bottom:0;z-index:var(--layer-toast);max-width:100%;background:#111;color:#ddd;font:12px/1.5 var(--code-font)';
  const title = panel.appendChild(document.createElement('summary'));
  title.textContent = 'Console';
  title.style.padding = '12px';
  const lines = panel.appendChild(document.createElement('div'));
  lines.style.cssText =
    'width:100vw;max-height:50vh;overflow:auto;white-space:pre-wrap;overflow-wrap:anywhere';
  document.body.append(panel);

  const show = (colour: string, values: unknown[]) => {
    const line = lines.appendChild(document.createElement('div'));
    line.style.cssText = `padding:2px 12px;border-top:1px solid #333;color:${colour}`;
    line.textContent = values.map(textOf).join(' ');
    // A call adds one line, so taking one away holds the count at 500.
    if (lines.childElementCount > keptLines) lines.firstChild?.remove();
    lines.scrollTop = lines.scrollHeight;
  };
  for (const level of Object.keys(levels) as (keyof typeof levels)[]) {
    // Kept from before the wrapping: the wrapper would call itself otherwise.
    const write = console[level];
    console[level] = (...values: unknown[]) => {
      write.apply(console, values);
      show(levels[level], values);
    };
  }
  // A logger holds on to the console's functions as they were when its level was set.
  for (const logger of Object.values(loglevel.getLoggers())) logger.setLevel('debug', false);
  window.addEventListener('error', ({ message }) => show(levels.error, [message]));
  window.addEventListener('unhandledrejection', ({ reason }) => show(levels.error, [reason]));
}
