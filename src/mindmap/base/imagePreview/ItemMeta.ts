export interface PreviewItem {
  url: string;
  filename: string;
  naturalWidth: number;
  naturalHeight: number;
  /** Where on the page the picture comes from. */
  bounds: { left?: number; top?: number; width: number; height: number };
}

interface Point {
  x: number;
  y: number;
}

export interface PreviewTransform {
  /** 1 is the picture's own size. */
  scale: number;
  /** From the window's centre to the picture's. */
  center: Point;
}

const padding = { x: 80, y: 30 };
const maximumScale = 2;
const clamp = (value: number, low: number, high: number) => Math.min(Math.max(value, low), high);

/** How a picture is shown in the whole window: fitted, zoomed and moved within bounds. */
export class ItemMeta {
  static readonly AnimationSafetyInterval = 300;
  static readonly ToolbarHeight = 0;

  readonly src: string;
  readonly width: number;
  readonly height: number;
  readonly title: string;
  opacity = 1;
  viewportWidth = 0;
  viewportHeight = 0;
  current: PreviewTransform;
  private fitted?: PreviewTransform;
  private dragged?: { from: Point; center: Point };
  private isAnimating = false;
  private deferral?: ReturnType<typeof setTimeout>;
  private safety?: ReturnType<typeof setTimeout>;
  private ended?: () => void;

  constructor(
    private readonly item: PreviewItem,
    private readonly updater: (meta: ItemMeta) => void,
  ) {
    this.src = item.url;
    this.width = item.naturalWidth;
    this.height = item.naturalHeight;
    this.title = item.filename ?? '';
    this.readViewport();
    this.current = { ...this.fit };
  }

  private readViewport(): void {
    this.viewportWidth = window.innerWidth;
    this.viewportHeight = window.innerHeight - ItemMeta.ToolbarHeight;
  }

  /** Small enough for the window; never larger than the picture is. */
  get fit(): PreviewTransform {
    this.fitted ??= {
      scale: Math.min(
        1,
        (this.viewportWidth - 2 * padding.x) / this.width,
        (this.viewportHeight - 2 * padding.y) / this.height,
      ),
      center: { x: 0, y: 0 },
    };
    return this.fitted;
  }

  get animating(): boolean {
    return this.isAnimating;
  }
  private get minimumScale(): number {
    return this.fit.scale / 2;
  }
  get zoomable(): boolean {
    return this.minimumScale < maximumScale;
  }
  get zoomInEnabled(): boolean {
    return this.current.scale < maximumScale;
  }
  get zoomOutEnabled(): boolean {
    return this.current.scale > this.minimumScale;
  }

  startDragging(x: number, y: number): boolean {
    if (this.dragged) return false;
    this.dragged = { from: { x, y }, center: { ...this.current.center } };
    return true;
  }

  drag(x: number, y: number): boolean {
    if (!this.dragged) return false;
    const { from, center } = this.dragged;
    this.current = { ...this.current, center: { x: center.x + x - from.x, y: center.y + y - from.y } };
    this.updater(this);
    return true;
  }

  stopDragging(): boolean {
    if (!this.dragged) return false;
    this.dragged = undefined;
    this.rebalance();
    return true;
  }

  deltaScale(deltaY: number, _x?: number, _y?: number): boolean {
    const scale = clamp(this.current.scale * (1 - deltaY / 500), this.minimumScale, maximumScale);
    if (scale === this.current.scale) return false;
    this.current = this.bounded(scale);
    this.updater(this);
    return true;
  }

  /** One step in or out. The steps always stop at the picture's own size. */
  clickScale(direction: number): boolean {
    if (!(direction > 0 ? this.zoomInEnabled : this.zoomOutEnabled)) return false;
    const { scale } = this.current;
    const sign = Math.sign(direction);
    const isAboveOwnSize = scale > 1 || (scale >= 1 && direction > 0);
    const next = isAboveOwnSize
      ? clamp(scale + sign * 0.25, 1, maximumScale)
      : clamp(scale + (sign * (1 - this.minimumScale)) / 4, this.minimumScale, 1);
    this.startAnimatedChange(this.bounded(next));
    return true;
  }

  private bounded(scale: number): PreviewTransform {
    return { scale, center: this.recalculateBoundedCenter({ scale, center: this.current.center }) };
  }

  recalculateOriginTransform(): PreviewTransform {
    const { left = Number.NaN, top = Number.NaN, width, height } = this.item.bounds;
    return {
      scale: Math.min(height / this.height, width / this.width),
      center: {
        x: left + width / 2 - this.viewportWidth / 2,
        y: top + height / 2 - this.viewportHeight / 2 - ItemMeta.ToolbarHeight,
      },
    };
  }

  recalculateBoundedCenter({ scale, center }: PreviewTransform): Point {
    const bound = (value: number, size: number, viewport: number) => {
      const room = Math.max(0, (size * scale - viewport) / 2);
      return clamp(value, -room, room) || 0;
    };
    return {
      x: bound(center.x, this.width, this.viewportWidth),
      y: bound(center.y, this.height, this.viewportHeight),
    };
  }

  resize(): void {
    const before = this.fit.scale;
    this.readViewport();
    this.fitted = undefined;
    const { scale } = this.current;
    const followsFit = scale === before || scale < this.fit.scale;
    this.startAnimatedChange(this.bounded(followsFit ? this.fit.scale : scale));
  }

  rebalance(): void {
    const target = this.bounded(Math.max(this.current.scale, this.fit.scale));
    const { scale, center } = this.current;
    if (target.scale !== scale || target.center.x !== center.x || target.center.y !== center.y)
      this.startAnimatedChange(target);
  }

  startAnimatedChange(target: PreviewTransform, opacity = 1, callback?: () => void): void {
    this.deferral = setTimeout(() => {
      clearTimeout(this.safety);
      this.safety = setTimeout(() => this.stopAnimatedChange(), ItemMeta.AnimationSafetyInterval);
      this.ended = callback;
      this.current = target;
      this.opacity = opacity;
      this.isAnimating = true;
      this.updater(this);
    }, 10);
  }

  stopAnimatedChange(): void {
    const { ended } = this;
    this.ended = undefined;
    if (!this.isAnimating) return;
    this.isAnimating = false;
    this.updater(this);
    ended?.();
  }

  cleanup(): void {
    clearTimeout(this.deferral);
  }
}
