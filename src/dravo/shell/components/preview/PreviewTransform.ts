import { clamp, type PictureTransform, ShownPicture } from '../../../../common/ui/preview/ShownPicture';
import { imageTitle } from './imageTitle';

const zoomSteps = 4;

/** Where one picture of the note stands on the viewer's stage, and how large. */
export class PreviewTransform extends ShownPicture {
  static readonly ToolbarHeight = 60;

  readonly src: string;
  readonly reference: string | null;
  readonly title: string;
  protected readonly maximumScale = 1;

  constructor(
    element: HTMLImageElement,
    private readonly update: (model: PreviewTransform) => void,
  ) {
    // A picture that hasn't come yet has only the size that the note gives it.
    const { naturalWidth, naturalHeight, width, height } = element;
    super(naturalWidth || width || 1, naturalHeight || height || 1, PreviewTransform.ToolbarHeight);
    this.src = element.getAttribute('src') ?? '';
    this.reference = element.getAttribute('data-reference');
    this.title = imageTitle(element);
  }

  protected get minimumScale(): number {
    return this.fit.scale;
  }

  /** One of the equal steps between the fitted and the natural size. */
  protected nextScale(direction: number): number {
    const fitted = this.fit.scale;
    const step = (1 - fitted) / zoomSteps;
    const steps = Math.round((this.current.scale - fitted) / step + direction);
    return steps >= zoomSteps ? 1 : clamp(steps * step + fitted, fitted, 1);
  }

  recalculateOriginTransform(element: Element): PictureTransform {
    return this.transformOver(element.getBoundingClientRect());
  }

  protected redraw(): void {
    this.update(this);
  }
}
