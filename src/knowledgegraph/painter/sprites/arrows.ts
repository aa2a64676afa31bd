import { type Container, Sprite } from 'pixi.js';
import type { ThemeTextures } from '../themeTextures';

/** An arrow head in its plain and its highlighted look, of which one shows. */
export interface ArrowPair {
  plain: Sprite;
  highlighted: Sprite;
}

export function createArrowPair(textures: ThemeTextures, scale: number): ArrowPair {
  return {
    plain: new Sprite({ texture: textures.arrow, anchor: 0.5, scale }),
    highlighted: new Sprite({ texture: textures.arrowHighlight, anchor: 0.5, scale }),
  };
}

export function attachArrows(owner: Container, { plain, highlighted }: ArrowPair): void {
  owner.addChild(plain, highlighted);
}

export function detachArrows({ plain, highlighted }: ArrowPair): void {
  plain.removeFromParent();
  highlighted.removeFromParent();
}

export function highlightArrows({ plain, highlighted }: ArrowPair, isHighlighted: boolean): void {
  plain.visible = !isHighlighted;
  highlighted.visible = isHighlighted;
}

/** Puts both looks at one place along their edge. The picture points up: 90° points at the target. */
export function placeArrows({ plain, highlighted }: ArrowPair, x: number, angle: 90 | 270): void {
  for (const arrow of [plain, highlighted]) {
    arrow.position.set(x, 0);
    arrow.angle = angle;
  }
}
