/*
 * Supplies the limits, zoom steps and starting place that `ShownPicture` works with for one
 * picture. The base class keeps the state, and `redraw` hands this object to the updater.
 */
import { clamp, type PictureTransform, ShownPicture } from '../../../common/ui/preview/ShownPicture';

export interface PreviewItem {
  url: string;
  filename: string;
  naturalWidth: number;
  naturalHeight: number;
  /** Where on the page the picture comes from. */
  bounds: { left?: number; top?: number; width: number; height: number };
}

/** How a node's picture is shown in the whole window. */
export class ItemMeta extends ShownPicture {
  static readonly ToolbarHeight = 0;

  readonly src: string;
  readonly title: string;
  protected readonly maximumScale = 2;

  constructor(
    private readonly item: PreviewItem,
    private readonly updater: (meta: ItemMeta) => void,
  ) {
    super(item.naturalWidth, item.naturalHeight, ItemMeta.ToolbarHeight);
    this.src = item.url;
    this.title = item.filename ?? '';
  }

  protected get minimumScale(): number {
    return this.fit.scale / 2;
  }

  /** The steps always stop at the picture's own size. */
  protected nextScale(direction: number): number {
    // At exactly 1 the direction decides: up adds 0.25, down takes a quarter of the way from the
    // minimum to 1. Clamping to 1 in both branches keeps a step from jumping over own size, so 1.1
    // goes down to 1, not 0.85.
    const { scale } = this.current;
    const sign = Math.sign(direction);
    const isAboveOwnSize = scale > 1 || (scale >= 1 && direction > 0);
    return isAboveOwnSize
      ? clamp(scale + sign * 0.25, 1, this.maximumScale)
      : clamp(scale + (sign * (1 - this.minimumScale)) / 4, this.minimumScale, 1);
  }

  recalculateOriginTransform(): PictureTransform {
    // A missing edge goes on as NaN, since 0 would be a real position.
    const { left = Number.NaN, top = Number.NaN, width, height } = this.item.bounds;
    return this.transformOver({ left, top, width, height });
  }

  protected redraw(): void {
    this.updater(this);
  }
}
