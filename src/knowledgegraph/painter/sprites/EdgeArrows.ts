import { type Container, Sprite } from 'pixi.js';
import type { ThemeTextures } from '../themeTextures';

/** The arrow heads of a link, each in a plain and a highlighted look. The left ones stand for a reverse link. */
export class EdgeArrows {
  readonly rightArrow: Sprite;
  readonly rightArrowHighlight: Sprite;
  leftArrow?: Sprite;
  leftArrowHighlight?: Sprite;

  constructor(
    private readonly owner: Container,
    private readonly textures: ThemeTextures,
    private readonly scale: number,
  ) {
    this.rightArrow = this.create('arrow', 90);
    this.rightArrowHighlight = this.create('arrowHighlight', 90);
  }

  attach(hasReverseLink: boolean): void {
    this.detach();
    this.owner.addChild(this.rightArrow, this.rightArrowHighlight);
    if (!hasReverseLink) return;
    this.leftArrow ??= this.create('arrow', 270);
    this.leftArrowHighlight ??= this.create('arrowHighlight', 270);
    this.owner.addChild(this.leftArrow, this.leftArrowHighlight);
  }

  detach(): void {
    for (const arrow of [this.leftArrow, this.leftArrowHighlight, this.rightArrow, this.rightArrowHighlight])
      arrow?.removeFromParent();
  }

  highlight(isHighlighted: boolean): void {
    for (const arrow of [this.leftArrow, this.rightArrow]) if (arrow) arrow.visible = !isHighlighted;
    for (const arrow of [this.leftArrowHighlight, this.rightArrowHighlight])
      if (arrow) arrow.visible = isHighlighted;
  }

  /** How far along the link each end's arrows stand. */
  place(left: number, right: number): void {
    for (const arrow of [this.leftArrow, this.leftArrowHighlight]) if (arrow) arrow.x = left;
    for (const arrow of [this.rightArrow, this.rightArrowHighlight]) arrow.x = right;
  }

  /** The picture points up: turned by 90°, it points at the target. */
  private create(look: 'arrow' | 'arrowHighlight', angle: 90 | 270): Sprite {
    return new Sprite({ texture: this.textures[look], anchor: 0.5, scale: this.scale, angle });
  }
}
