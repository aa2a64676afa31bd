/*
 * Builds a modal picture view, listens for mouse, wheel and keys, and leaves the sums about scale
 * and position to ItemMeta. Input goes to the meta, which reports back through the callback given
 * to it, and updateMeta writes its state into styles and classes. The constructor locks page
 * scrolling and puts the view into the document; close undoes both and ends the window's listeners
 * through one AbortController.
 */
import { lockPageScroll } from '../../../common/ui/lockPageScroll';
import { element, iconButton } from '../ui/element';
import { mindMapIcons } from '../ui/mindMapIcons';
import './imagePreview.css';
import { ItemMeta, type PreviewItem } from './ItemMeta';

export interface PreviewOptions {
  /** Ends with the view that the picture belongs to, and closes it then. */
  signal?: AbortSignal;
  fadesIn?: boolean;
}

/** Up to here, in pixels, a press that moves is still a click. */
const dragThreshold = 4;

/** Shows a picture over the whole window. It closes with its button, Escape, Space, or a click beside the picture. */
export class ImagePreview {
  private meta: ItemMeta;
  /**
   * Kept from key events to choose the zoom classes; a click reads its own altKey instead.
   */
  private altKey = false;
  private dragging = false;
  private readonly end = new AbortController();
  private readonly zoomLabel = element('span', { class: 'lblZoom' });
  private readonly image = element('img', { alt: '', draggable: 'false', 'data-item': 'true' });
  private readonly scaler = element('div', { class: 'scaler' }, this.image);
  private readonly positioner = element('div', { class: 'positioner' }, this.scaler);
  private readonly unlockScroll = lockPageScroll();
  private readonly container: HTMLElement;

  constructor(item: PreviewItem, { signal, fadesIn = false }: PreviewOptions = {}) {
    // Returns a function because the meta doesn't exist yet while the buttons are made; it is
    // looked up at the click.
    const zoom = (direction: number) => () => this.meta.clickScale(direction);
    this.container = element(
      'div',
      {
        id: 'mindmap__preview-container',
        class: 'previewcontainer preview show active',
        role: 'dialog',
        'aria-modal': 'true',
        tabindex: -1,
      },
      element('div', { class: 'item' }, this.positioner),
      iconButton(mindMapIcons.close, 'close', { class: 'btnClose' }, () => this.close()),
      element(
        'div',
        { class: 'zoomControl' },
        iconButton(mindMapIcons.minus, 'zoom out', { class: 'btnZoomOut' }, zoom(-1)),
        this.zoomLabel,
        iconButton(mindMapIcons.plus, 'zoom in', { class: 'btnZoomIn' }, zoom(1)),
      ),
    );
    this.image.src = item.url;
    this.meta = new ItemMeta(item, meta => this.updateMeta(meta));
    this.listen();
    document.body.append(this.container);
    // Focus works only on an element in the document, so this follows the append; tabindex -1 lets
    // the container take it.
    this.container.focus();
    if (fadesIn) this.meta.opacity = 0;
    // Writes the starting state, with opacity 0 when fading in, before the animation towards fit
    // begins.
    this.updateMeta(this.meta);
    if (fadesIn) this.meta.startAnimatedChange(this.meta.fit);
    // Tied to the preview's own end as well, so that a closed preview doesn't stay registered on
    // the caller's signal.
    signal?.addEventListener('abort', () => this.close(), { signal: this.end.signal });
  }

  private listen(): void {
    const { container, image, scaler } = this;
    const { signal } = this.end;
    // Reset at the next press, not at the release, so the click that follows a drag still finds it
    // true and doesn't zoom.
    let moved = false;
    let dragPoint: { x: number; y: number } | undefined;
    container.addEventListener('click', event => {
      event.stopPropagation();
      // Only the bare area around the picture is itself the target with class item; clicks on the
      // picture or the buttons have other targets.
      if ((event.target as Element).classList.contains('item')) this.close();
    });
    container.addEventListener('dblclick', event => event.stopPropagation());
    // preventDefault has no effect in a passive listener, and the page or browser zoom would react
    // to the wheel.
    container.addEventListener(
      'wheel',
      event => {
        event.preventDefault();
        if (!this.dragging) this.meta.deltaScale(event.deltaY);
      },
      { passive: false },
    );
    image.addEventListener('pointerdown', event => {
      if (event.button !== 0) return;
      // Moves and the release reach the image even when the pointer leaves it.
      image.setPointerCapture(event.pointerId);
      moved = false;
      dragPoint = { x: event.clientX, y: event.clientY };
    });
    image.addEventListener('pointermove', ({ clientX: x, clientY: y }) => {
      if (this.dragging) this.meta.drag(x, y);
      else if (dragPoint && Math.hypot(x - dragPoint.x, y - dragPoint.y) > dragThreshold) {
        moved = true;
        this.dragging = this.meta.startDragging(x, y);
        this.updateMeta(this.meta);
      }
    });
    // Capture is lost after a release and after a cancelled press, so both are tidied up here.
    image.addEventListener('lostpointercapture', () => {
      dragPoint = undefined;
      this.dragging = false;
      this.meta.stopDragging();
      this.updateMeta(this.meta);
    });
    image.addEventListener('click', event => {
      if (!moved) this.meta.clickScale(event.altKey ? -1 : 1);
    });
    scaler.addEventListener('transitionend', () => this.meta.stopAnimatedChange());
    // Keys with null do nothing here, but their default action is still prevented.
    const keys: Record<string, (() => void) | null> = {
      Escape: () => this.close(),
      ' ': () => this.close(),
      ArrowUp: () => this.meta.clickScale(1),
      ArrowDown: () => this.meta.clickScale(-1),
      ArrowLeft: null,
      ArrowRight: null,
      Alt: null,
    };
    const onKey = (event: KeyboardEvent) => {
      // Listening on window in the capture phase, this stops keys before handlers deeper in the
      // page, such as shortcuts, can act on them.
      event.stopPropagation();
      // Read on keyup too, so letting go of Alt brings the zoom-in class back if zooming in is
      // possible.
      this.altKey = event.altKey;
      this.updateMeta(this.meta);
      if (!Object.hasOwn(keys, event.key)) return;
      event.preventDefault();
      if (event.type === 'keydown') keys[event.key]?.();
    };
    window.addEventListener('keydown', onKey, { signal, capture: true });
    window.addEventListener('keyup', onKey, { signal, capture: true });
    window.addEventListener('resize', () => this.meta.resize(), { signal });
  }

  private close(): void {
    this.meta.cleanup();
    this.end.abort();
    this.container.remove();
    this.unlockScroll();
  }

  updateMeta(meta: ItemMeta): void {
    const { scale, center } = meta.current;
    // The centre is an offset from the middle of the viewport: a width of 1000 and an x of 50 give
    // 550. A missing or NaN offset counts as 0.
    const x = Math.round(meta.viewportWidth / 2 + (center.x || 0));
    const y = Math.round(meta.viewportHeight / 2 + (center.y || 0));
    this.positioner.style.transform = `translate3d(${x}px, ${y}px, 0)`;
    // The shift by half its own size puts the middle of the scaler, not its corner, on the
    // positioner's point.
    Object.assign(this.scaler.style, {
      opacity: meta.opacity,
      width: `${meta.width}px`,
      height: `${meta.height}px`,
      transform: `translate(-50%, -50%) scale(${scale})`,
    });
    // A scale of 0.333 reads 33%, and NaN reads 0%.
    this.zoomLabel.textContent = `${Math.round(100 * scale) || 0}%`;
    const { classList } = this.container;
    classList.toggle('zoomIn', meta.zoomInEnabled && !this.altKey);
    classList.toggle('zoomOut', meta.zoomOutEnabled && this.altKey);
    classList.toggle('dragging', this.dragging);
    classList.toggle('animating', meta.animating);
    this.container.querySelector('.btnZoomIn')?.classList.toggle('disabled', !meta.zoomInEnabled);
    this.container.querySelector('.btnZoomOut')?.classList.toggle('disabled', !meta.zoomOutEnabled);
  }
}
