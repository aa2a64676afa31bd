interface Point {
  x: number;
  y: number;
}

/** The picture at its own size times `scale`, its centre that far from the stage's. */
export interface PictureTransform {
  scale: number;
  center: Point;
}

/** Kept free around a fitted picture, on each side. */
const margin = { x: 80, y: 30 };

export const clamp = (value: number, lowest: number, highest: number): number =>
  Math.min(Math.max(value, lowest), highest);

/** How a picture is shown in the whole window, below a toolbar: fitted, zoomed and moved within bounds. */
export abstract class ShownPicture {
  static readonly AnimationSafetyInterval = 300;

  viewportWidth = 0;
  viewportHeight = 0;
  opacity = 1;
  /** All of the picture shows, and no larger than it is. */
  fit: PictureTransform;
  current: PictureTransform;
  animating = false;
  private dragStart?: { pointer: Point; center: Point };
  private startTimer?: ReturnType<typeof setTimeout>;
  private safetyTimer?: ReturnType<typeof setTimeout>;
  private afterAnimation?: () => void;

  constructor(
    readonly width: number,
    readonly height: number,
    private readonly toolbarHeight: number,
  ) {
    this.fit = this.measure();
    this.current = { ...this.fit };
  }

  protected abstract readonly minimumScale: number;
  protected abstract readonly maximumScale: number;
  protected abstract redraw(): void;
  /** The scale one step further in or out. */
  protected abstract nextScale(direction: number): number;

  private measure(): PictureTransform {
    this.viewportWidth = window.innerWidth;
    this.viewportHeight = window.innerHeight - this.toolbarHeight;
    const freeWidth = Math.max(this.viewportWidth - 2 * margin.x, 1);
    const freeHeight = Math.max(this.viewportHeight - 2 * margin.y, 1);
    return { scale: Math.min(1, freeHeight / this.height, freeWidth / this.width), center: { x: 0, y: 0 } };
  }

  get zoomable(): boolean {
    return this.minimumScale < this.maximumScale;
  }

  get zoomInEnabled(): boolean {
    return this.current.scale < this.maximumScale;
  }

  get zoomOutEnabled(): boolean {
    return this.current.scale > this.minimumScale;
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
    const scale = clamp(this.current.scale * (1 - delta / 500), this.minimumScale, this.maximumScale);
    if (scale === this.current.scale) return false;
    this.show(this.at(scale));
    return true;
  }

  clickScale(direction: number): boolean {
    if (!(direction > 0 ? this.zoomInEnabled : this.zoomOutEnabled)) return false;
    this.startAnimatedChange(this.at(this.nextScale(direction)));
    return true;
  }

  /** What lays the picture exactly over a box of the page. */
  protected transformOver({
    left,
    top,
    width,
    height,
  }: Record<'left' | 'top' | 'width' | 'height', number>): PictureTransform {
    return {
      scale: Math.min(height / this.height, width / this.width),
      center: {
        x: left + width / 2 - this.viewportWidth / 2,
        y: top + height / 2 - this.viewportHeight / 2 - this.toolbarHeight,
      },
    };
  }

  /** Larger than the stage it leaves no gap at an edge; smaller, it stands in the middle. */
  recalculateBoundedCenter({ scale, center }: PictureTransform): Point {
    const bound = (at: number, size: number, viewport: number) => {
      const room = Math.max(0, (size * scale - viewport) / 2);
      return clamp(at, -room, room) || 0;
    };
    return {
      x: bound(center.x, this.width, this.viewportWidth),
      y: bound(center.y, this.height, this.viewportHeight),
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
  startAnimatedChange(target: PictureTransform, opacity = 1, callback?: () => void): void {
    // Let go later, a picture that is held would be moved back, and the callback be forgotten.
    this.dragStart = undefined;
    clearTimeout(this.startTimer);
    this.startTimer = setTimeout(() => {
      clearTimeout(this.safetyTimer);
      // A transition that moves nothing never reports its end.
      this.safetyTimer = setTimeout(() => this.stopAnimatedChange(), ShownPicture.AnimationSafetyInterval);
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
    this.redraw();
    afterAnimation?.();
  }

  /** It is no longer shown: what was to come doesn't. */
  cleanup(): void {
    clearTimeout(this.startTimer);
    clearTimeout(this.safetyTimer);
  }

  private show(transform: PictureTransform): void {
    this.current = transform;
    this.redraw();
  }

  private at(scale: number): PictureTransform {
    return { scale, center: this.recalculateBoundedCenter({ scale, center: this.current.center }) };
  }
}
