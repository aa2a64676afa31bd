import type { MouseEvent } from 'react';

/** What has the keys in the framed editor. */
export function writtenElement(): HTMLElement | undefined {
  const { activeElement: frame } = document;
  if (!(frame instanceof HTMLIFrameElement)) return;
  return (frame.contentDocument?.activeElement as HTMLElement | null) ?? undefined;
}

/** Who listens and writes goes on in the note: what is pressed at the recording takes no keys from it. */
export function leaveKeys(event: MouseEvent<HTMLElement>): void {
  const written = writtenElement();
  if (!written) return;
  const { currentTarget: pressed } = event;
  if (pressed instanceof HTMLButtonElement) {
    event.preventDefault();
    return;
  }
  const end = new AbortController();
  const goOn = () => {
    end.abort();
    written.focus({ preventScroll: true });
  };
  // A list that is left as it was tells of no change.
  for (const name of pressed instanceof HTMLSelectElement ? ['change', 'keyup'] : ['mouseup'])
    document.addEventListener(name, goOn, { signal: end.signal });
  // Nor does one that a second press closes.
  pressed.addEventListener(
    'mousedown',
    () => document.addEventListener('click', goOn, { signal: end.signal }),
    { signal: end.signal },
  );
  pressed.addEventListener('blur', () => end.abort(), { signal: end.signal });
}
