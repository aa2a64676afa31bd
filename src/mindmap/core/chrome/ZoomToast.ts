/*
 * Shows a short text on the page that takes itself away 400 milliseconds after the last render.
 */
import { element } from '../../base/ui/element';

/** Shows a phone's user how large the map has become. */
export class ZoomToast {
  private timer: ReturnType<typeof setTimeout> | null = null;
  private readonly element = element('div', { class: 'zoom-toast', role: 'status' });

  render(text: string): void {
    // A running timer means the toast is already on the page, so only its end is put off.
    if (this.timer) clearTimeout(this.timer);
    else document.body.append(this.element);
    this.element.textContent = text;
    this.timer = setTimeout(() => this.remove(), 400);
  }

  remove(): void {
    if (this.timer) clearTimeout(this.timer);
    this.timer = null;
    this.element.remove();
  }
}
