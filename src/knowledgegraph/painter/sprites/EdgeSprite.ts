/*
 * Draws an existing link as a thin sprite stretched to the link's length, inside a container that
 * sits at the source node and is turned towards the target, so that its parts are laid out along
 * the local x axis. init() takes in the nodes, textures and arrows, and update() then reads where
 * the nodes are, so a moved node shows after the next update(). recycle() takes the arrows off,
 * and reuse() sets the sprite up for another link.
 */
import { Container, type PointData, Sprite, type Texture } from 'pixi.js';
import type { GraphEdge } from '../../base/graphTypes';
import type { DrawnNode } from '../drawnGraph';
import type { GraphTheme } from '../theme';
import { EdgeArrows } from './EdgeArrows';
import { type EdgeStatus, SpriteType } from './spriteTypes';

export interface EdgeSpriteArguments {
  source: DrawnNode;
  target: DrawnNode;
  edgeType: GraphEdge['edgeType'];
  hasReverseLink?: boolean;
  theme: GraphTheme;
}

const arrowScale = 0.55;

/** The line of an existing link, with an arrow at the end it points to, or at both. */
export class EdgeSprite extends Container {
  readonly type = SpriteType.edge;
  source!: DrawnNode;
  target!: DrawnNode;
  sourcePoint: PointData = { x: 0, y: 0 };
  targetPoint: PointData = { x: 0, y: 0 };
  edgeType: GraphEdge['edgeType'];
  hasReverseLink = false;
  length = 0;
  isReuse = false;
  private readonly line = new Sprite({ anchor: { x: 0, y: 0.5 } });
  private readonly arrows: EdgeArrows;
  private lineTextureMap!: Record<'general' | 'highlight', Texture>;
  private currentStatus: EdgeStatus = 'general';

  constructor(args: EdgeSpriteArguments) {
    super();
    this.addChild(this.line);
    this.arrows = new EdgeArrows(this, args.theme.textures, arrowScale);
    // update() reads the nodes that init() stores, so the order matters.
    this.init(args);
    this.update();
  }

  init({ source, target, edgeType, hasReverseLink = false, theme }: EdgeSpriteArguments): void {
    const { textures } = theme;
    this.source = source;
    this.target = target;
    this.edgeType = edgeType;
    this.hasReverseLink = hasReverseLink;
    this.lineTextureMap = {
      general: textures.solidLineGeneralTexture,
      highlight: textures.solidLineHighlightTexture,
    };
    // attach() detaches first, so a reused sprite whose new link has no reverse link loses its
    // left arrows.
    this.arrows.attach(hasReverseLink);
    // Set past the setter, which returns early on an equal status and would leave a reused sprite
    // with its old texture.
    this.currentStatus = 'general';
    this.show();
  }

  get status(): EdgeStatus {
    return this.currentStatus;
  }

  set status(status: EdgeStatus) {
    if (status === this.currentStatus) return;
    this.currentStatus = status;
    this.show();
  }

  update(): void {
    this.doPosition();
    this.line.setSize(this.length, 1);
    // A note's link to itself has no way to run.
    this.visible = this.length > 0;
  }

  doPosition(): void {
    this.sourcePoint = { x: this.source.x, y: this.source.y };
    this.targetPoint = { x: this.target.x, y: this.target.y };
    const dx = this.targetPoint.x - this.sourcePoint.x;
    const dy = this.targetPoint.y - this.sourcePoint.y;
    this.length = Math.hypot(dx, dy);
    this.position.copyFrom(this.sourcePoint);
    this.rotation = Math.atan2(dy, dx);
    // With the nodes at (10, 20) and (40, 60) the length is 50. The arrow is 16 × 0.55 = 8.8 wide,
    // so the right one is centred at 50 − 8.8 − 5 = 36.2.
    this.arrows.place(17, this.length - this.arrows.rightArrow.width - 5);
  }

  recycle(): void {
    this.arrows.detach();
  }

  reuse(args: EdgeSpriteArguments): void {
    this.isReuse = true;
    this.init(args);
    this.update();
  }

  override destroy(): void {
    // The line and the attached arrows go too, but not the textures, which the theme shares among
    // sprites.
    super.destroy({ children: true });
  }

  private show(): void {
    const isHighlighted = this.currentStatus === 'highlight';
    this.line.texture = this.lineTextureMap[isHighlighted ? 'highlight' : 'general'];
    this.arrows.highlight(isHighlighted);
  }
}
