import { imageTitle } from './imageTitle';

interface Point {
  x: number;
  y: number;
}

/** The picture at its natural size times `scale`, its centre that far from the stage's. */
export interface Transform {
  scale: number;
  center: Point;
}

const zoomSteps = 4;
const clamp = (value: number, lowest: number, highest: number) => Math.min(Math.max(value, lowest), highest);

/** Where one picture stands on the viewer's stage, and how large. */
export class PreviewTransform {
  static readonly ToolbarHeight = 60;
  static readonly AnimationSafetyInterval = 300;

  readonly src: string;
  readonly reference: string | null;
  readonly width: number;
  readonly height: number;
  readonly title: string;
  readonly paddings = { top: 30, right: 80, bottom: 30, left: 80 };
  viewportWidth = 0;
  viewportHeight = 0;
  opacity = 1;
  /** All of the picture shows, and no larger than it is. */
  fit: Transform;
  current: Transform;
  animating = false;
  private dragStart?: { pointer: Point; center: Point };
  private startTimer?: ReturnType<typeof setTimeout>;
  private safetyTimer?: ReturnType<typeof setTimeout>;
  private afterAnimation?: () => void;

  constructor(
    element: HTMLImageElement,
    private readonly update: (model: PreviewTransform) => void,
  ) {
    this.src = element.getAttribute('src') ?? '';
    this.reference = element.getAttribute('data-reference');
    // A picture that hasn't come yet has only the size that the note gives it.
    this.width = element.naturalWidth || element.width || 1;
    this.height = element.naturalHeight || element.height || 1;
    this.title = imageTitle(element);
    this.fit = this.measure();
    this.current = { ...this.fit };
  }

  get zoomable(): boolean {
    return this.fit.scale < 1;
  }

  get zoomInEnabled(): boolean {
    return this.current.scale < 1;
  }

  get zoomOutEnabled(): boolean {
    return this.current.scale > this.fit.scale;
  }

  startDragging(x: number, y: number): boolean {
    if (this.dragStart) return false;
    this.dragStart = { pointer: { x, y }, center: this.current.center };
    return true;
  }

  drag(x: number, y: number): boolean {
    if (!this.dragStart) return false;
    const { pointer, center } = this.dragStart;
    this.show({ ...this.current, center: { x: center.x + x - pointer.x, y: center.y + y - pointer.y } });
    return true;
  }

  stopDragging(): boolean {
    if (!this.dragStart) return false;
    this.dragStart = undefined;
    this.rebalance();
    return true;
  }

  /** By a wheel or a pinch; a positive amount makes it smaller. */
  deltaScale(delta: number): boolean {
    const scale = clamp(this.current.scale * (1 - delta / 500), this.fit.scale, 1);
    if (scale === this.current.scale) return false;
    this.show(this.at(scale));
    return true;
  }

  /** One of the equal steps between the fitted and the natural size. */
  clickScale(direction: 1 | -1): boolean {
    if (!(direction > 0 ? this.zoomInEnabled : this.zoomOutEnabled)) return false;
    const fitted = this.fit.scale;
    const step = (1 - fitted) / zoomSteps;
    const steps = Math.round((this.current.scale - fitted) / step + direction);
    this.startAnimatedChange(this.at(steps >= zoomSteps ? 1 : clamp(steps * step + fitted, fitted, 1)));
    return true;
  }

  /** What lays the picture exactly over the element. */
  recalculateOriginTransform(element: Element): Transform {
    const { left, top, width, height } = element.getBoundingClientRect();
    return {
      scale: Math.min(height / this.height, width / this.width),
      center: {
        x: left + width / 2 - this.viewportWidth / 2,
        y: top + height / 2 - this.viewportHeight / 2 - PreviewTransform.ToolbarHeight,
      },
    };
  }

  /** Larger than the stage it leaves no gap at an edge; smaller, it stands in the middle. */
  recalculateBoundedCenter({ scale, center }: Transform): Point {
    const bounded = (at: number, shown: number, room: number) =>
      room >= shown ? 0 : clamp(at, (room - shown) / 2, (shown - room) / 2);
    return {
      x: bounded(center.x, this.width * scale, this.viewportWidth),
      y: bounded(center.y, this.height * scale, this.viewportHeight),
    };
  }

  resize(): void {
    const { scale } = this.current;
    const wasFitted = scale === this.fit.scale;
    this.fit = this.measure();
    this.startAnimatedChange(this.at(wasFitted ? this.fit.scale : Math.max(scale, this.fit.scale)));
  }

  rebalance(): void {
    const { scale, center } = this.current;
    const target = this.at(Math.max(scale, this.fit.scale));
    if (target.scale !== scale || target.center.x !== center.x || target.center.y !== center.y)
      this.startAnimatedChange(target);
  }

  /** Starts a moment later, so that the browser has drawn where it starts from. */
  startAnimatedChange(target: Transform, opacity = 1, callback?: () => void): void {
    // Let go later, a picture that is held would be moved back, and the callback be forgotten.
    this.dragStart = undefined;
    clearTimeout(this.startTimer);
    this.startTimer = setTimeout(() => {
      clearTimeout(this.safetyTimer);
      // A transition that moves nothing never reports its end.
      this.safetyTimer = setTimeout(
        () => this.stopAnimatedChange(),
        PreviewTransform.AnimationSafetyInterval,
      );
      this.afterAnimation = callback;
      this.opacity = opacity;
      this.animating = true;
      this.show(target);
    }, 10);
  }

  stopAnimatedChange(): void {
    const { animating, afterAnimation } = this;
    this.afterAnimation = undefined;
    if (!animating) return;
    this.animating = false;
    this.update(this);
    afterAnimation?.();
  }

  /** It is no longer shown: what was to come doesn't. */
  dispose(): void {
    clearTimeout(this.startTimer);
    clearTimeout(this.safetyTimer);
  }

  private show(transform: Transform): void {
    this.current = transform;
    this.update(this);
  }

  private at(scale: number): Transform {
    return { scale, center: this.recalculateBoundedCenter({ scale, center: this.current.center }) };
  }

  private measure(): Transform {
    const { top, right, bottom, left } = this.paddings;
    this.viewportWidth = window.innerWidth;
    this.viewportHeight = window.innerHeight - PreviewTransform.ToolbarHeight;
    const freeWidth = Math.max(this.viewportWidth - left - right, 1);
    const freeHeight = Math.max(this.viewportHeight - top - bottom, 1);
    return { scale: Math.min(1, freeHeight / this.height, freeWidth / this.width), center: { x: 0, y: 0 } };
  }
}
