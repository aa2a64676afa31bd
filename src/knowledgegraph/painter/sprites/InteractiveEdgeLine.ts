/*
 * Tiles a dash picture over the distance between two nodes, in a strip much thicker than the dash
 * that is seen. It settles its own length and look, while the owning sprite gives it place and
 * rotation. Both a new and a reused line go through init(), which clears the measures, and then
 * update(), which takes them from the nodes.
 */
import { type PointData, type Texture, TilingSprite } from 'pixi.js';
import type { GraphEdge } from '../../base/graphTypes';
import type { DrawnNode } from '../drawnGraph';
import type { EdgeSpriteArguments } from './EdgeSprite';
import type { RecommendEdgeSprite } from './RecommendEdgeSprite';
import { type EdgeStatus, SpriteType } from './spriteTypes';

/** How far a finger may be off the dashed line: it is this thick, most of it clear. */
const thickness = 21;

/** The dashed line of a recommended link: the part of it that answers the pointer. */
export class InteractiveEdgeLine extends TilingSprite {
  readonly type = SpriteType.interactiveEdge;
  container!: RecommendEdgeSprite;
  source!: DrawnNode;
  target!: DrawnNode;
  sourcePoint: PointData | null = null;
  targetPoint: PointData | null = null;
  edgeType: GraphEdge['edgeType'];
  length = 0;
  private lineTextureMap!: Record<EdgeStatus, Texture>;
  private currentStatus: EdgeStatus = 'general';

  constructor(args: EdgeSpriteArguments, owner: RecommendEdgeSprite) {
    super({ texture: args.theme.textures.dashedLineGeneralTexture });
    // Stretches one tile over the whole thickness, 21 / 16 = 1.3125, so that the dashes form a
    // single row. Along the link they keep their size.
    this.tileScale.set(1, thickness / this.texture.height);
    this.init(args, owner);
    this.update();
  }

  init({ source, target, edgeType, theme }: EdgeSpriteArguments, owner: RecommendEdgeSprite): void {
    const { dashedLineGeneralTexture, dashedLineHighlightTexture } = theme.textures;
    this.container = owner;
    this.source = source;
    this.target = target;
    this.edgeType = edgeType;
    this.lineTextureMap = {
      general: dashedLineGeneralTexture,
      highlight: dashedLineHighlightTexture,
      active: dashedLineHighlightTexture,
    };
    this.status = 'general';
    this.sourcePoint = null;
    this.targetPoint = null;
    this.length = 0;
  }

  get status(): EdgeStatus {
    return this.currentStatus;
  }

  /**
   * Has no early return for an equal status: init() relies on it to assign the texture from the
   * map it has just filled.
   */
  set status(status: EdgeStatus) {
    this.currentStatus = status;
    this.texture = this.lineTextureMap[status];
  }

  update(): void {
    this.sourcePoint = { x: this.source.x, y: this.source.y };
    this.targetPoint = { x: this.target.x, y: this.target.y };
    this.length = Math.hypot(
      this.targetPoint.x - this.sourcePoint.x,
      this.targetPoint.y - this.sourcePoint.y,
    );
    // A longer strip shows more dashes, not longer ones: 160 units hold ten tiles of 16.
    this.setSize(this.length, thickness);
  }

  reuse(args: EdgeSpriteArguments, owner: RecommendEdgeSprite): void {
    this.init(args, owner);
    this.update();
  }
}
