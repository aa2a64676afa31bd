import { element, iconButton } from '../ui/element';
import { mindMapIcons } from '../ui/mindMapIcons';
import './imagePreview.css';
import { ItemMeta, type PreviewItem } from './ItemMeta';

/** Shows a picture over the whole window. It closes with its button, Escape, or a click beside the picture. */
export class ImagePreview {
  private meta: ItemMeta;
  private altKey = false;
  private dragging = false;
  private readonly end = new AbortController();
  private readonly zoomLabel = element('span', { class: 'lblZoom' });
  private readonly image = element('img', { alt: '', draggable: 'false' });
  private readonly scaler = element('div', { class: 'scaler' }, this.image);
  private readonly positioner = element('div', { class: 'positioner' }, this.scaler);
  private readonly container: HTMLElement;

  constructor(item: PreviewItem) {
    const zoom = (direction: number) => () => this.meta.clickScale(direction);
    this.container = element(
      'div',
      { id: 'mindmap__preview-container', role: 'dialog', 'aria-modal': 'true', tabindex: -1 },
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
    this.container.focus();
    this.updateMeta(this.meta);
  }

  private listen(): void {
    const { container, image, scaler } = this;
    const { signal } = this.end;
    let moved = false;
    container.addEventListener('click', event => {
      event.stopPropagation();
      if ((event.target as Element).classList.contains('item')) this.close();
    });
    container.addEventListener('dblclick', event => event.stopPropagation());
    container.addEventListener(
      'wheel',
      event => {
        event.preventDefault();
        this.meta.deltaScale(event.deltaY, event.clientX, event.clientY);
      },
      { passive: false },
    );
    image.addEventListener('pointerdown', event => {
      image.setPointerCapture(event.pointerId);
      moved = false;
      this.dragging = this.meta.startDragging(event.clientX, event.clientY);
    });
    image.addEventListener('pointermove', event => {
      if (this.meta.drag(event.clientX, event.clientY)) moved = true;
    });
    image.addEventListener('lostpointercapture', () => {
      this.dragging = false;
      this.meta.stopDragging();
      this.updateMeta(this.meta);
    });
    image.addEventListener('click', event => {
      if (!moved) this.meta.clickScale(event.altKey ? -1 : 1);
    });
    scaler.addEventListener('transitionend', () => this.meta.stopAnimatedChange());
    const onKey = (event: KeyboardEvent) => {
      event.stopPropagation();
      this.altKey = event.altKey;
      if (event.key === 'Escape') this.close();
      else this.updateMeta(this.meta);
    };
    window.addEventListener('keydown', onKey, { signal, capture: true });
    window.addEventListener('keyup', onKey, { signal, capture: true });
    window.addEventListener('resize', () => this.meta.resize(), { signal });
  }

  private close(): void {
    this.meta.cleanup();
    this.end.abort();
    this.container.remove();
  }

  updateMeta(meta: ItemMeta): void {
    const { scale, center } = meta.current;
    const x = Math.round(meta.viewportWidth / 2 + (center.x || 0));
    const y = Math.round(meta.viewportHeight / 2 + (center.y || 0));
    this.positioner.style.transform = `translate3d(${x}px, ${y}px, 0)`;
    Object.assign(this.scaler.style, {
      width: `${meta.width}px`,
      height: `${meta.height}px`,
      transform: `translate(-50%, -50%) scale(${scale})`,
    });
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
