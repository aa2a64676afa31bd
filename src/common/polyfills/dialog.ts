import { fillIn } from './fillIn';

/** What a browser's own style sheet says of a dialog. Without any weight, so that ours win. */
const looks = `
:where(dialog) { position: fixed; inset: 0; z-index: 2147483647; width: fit-content; height: fit-content;
  max-width: calc(100% - 32px); max-height: calc(100% - 32px); margin: auto; padding: 1em; overflow: auto;
  background: white }
dialog:not([open]) { display: none }
dialog[open] { box-shadow: 0 0 0 100vmax rgb(0 0 0 / 40%) }`;

/** As the real thing does it: nothing behind the dialog is pressed, and a click there is the dialog's. */
function holdPage(dialog: HTMLElement, event: Event): void {
  if (event instanceof KeyboardEvent && event.key === 'Escape') {
    if (dialog.dispatchEvent(new Event('cancel', { cancelable: true })))
      (dialog as HTMLDialogElement).close();
  } else if (dialog.contains(event.target as Node)) return;
  event.stopPropagation();
  event.preventDefault();
  if (event.type === 'click') dialog.click();
}

// Safari knows `dialog` since 15.4. Before, it is an unknown element.
if (typeof HTMLDialogElement === 'undefined') {
  document.head.append(Object.assign(document.createElement('style'), { textContent: looks }));
  fillIn(HTMLUnknownElement.prototype, {
    showModal() {
      this.setAttribute('open', '');
      this.setAttribute('role', 'dialog');
      for (const type of ['keydown', 'mousedown', 'click']) {
        const listener = (event: Event) => {
          if (this.isConnected && this.hasAttribute('open')) holdPage(this, event);
          else window.removeEventListener(type, listener, true);
        };
        // The click that opened it is still under way.
        setTimeout(() => window.addEventListener(type, listener, true));
      }
      this.querySelector<HTMLElement>('[autofocus], input, textarea, button')?.focus();
    },
    close() {
      if (!this.hasAttribute('open')) return;
      this.removeAttribute('open');
      this.dispatchEvent(new Event('close'));
    },
  });
}
